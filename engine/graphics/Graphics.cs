namespace Engine;

public enum FogMode { Linear, Exponential, ExponentialSquared }

/// <summary>What holds for all drawing, and drawing without renderers.</summary>
public static class Graphics
{
    public static bool Fog { get; set; }
    public static FogMode FogMode { get; set; }
    public static Color FogColor { get; set; }
    public static float FogStart { get; set; }
    public static float FogEnd { get; set; } = 300;
    public static float FogDensity { get; set; } = 0.01f;
    public static Color Ambient { get; set; } = new(0.3f, 0.3f, 0.3f);
    public static Texture?[] LightMaps { get; set; } = [];
    /// <summary>For mirrored views.</summary>
    public static bool InvertCulling { get; set; }
    public static int DetailLevel { get; set; } = int.MaxValue;

    public static void SetGlobal(string name, float value) => throw new NotImplementedException();
    public static void SetGlobal(string name, Color value) => throw new NotImplementedException();
    public static void SetGlobal(string name, Vector4 value) => throw new NotImplementedException();
    public static void SetGlobal(string name, Matrix4x4 value) => throw new NotImplementedException();
    public static void SetGlobal(string name, Texture? value) => throw new NotImplementedException();
    public static Texture? GetGlobalTexture(string name) => throw new NotImplementedException();
    public static void SetGlobalKeyword(string keyword, bool on) => throw new NotImplementedException();

    /// <summary>Draws a texture over the whole of another (null: the window), through one pass or all of them.</summary>
    public static void Blit(Texture source, RenderTexture? destination, Material? material = null, int pass = -1) => throw new NotImplementedException();
    /// <summary>Where the next drawing by hand goes.</summary>
    public static void SetTarget(RenderTexture? color, RenderTexture? depth = null) => throw new NotImplementedException();
    public static void Clear(bool depth, bool color, Color background) => throw new NotImplementedException();
    public static void DrawMesh(Mesh mesh, Matrix4x4 transform, Material material, int submesh = 0, int pass = 0) => throw new NotImplementedException();
    /// <summary>Pairs of world points, drawn by the camera that is drawing now.</summary>
    public static void DrawLines(ReadOnlySpan<Vector3> points, Color color) => throw new NotImplementedException();
}
