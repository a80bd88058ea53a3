namespace Engine;

public enum ClearMode { Sky, Color, Depth, Nothing }

/// <summary>
/// Looks at the scene and draws it, into the window or into a texture. Cameras draw in the order of their depth. Each
/// calls its object's hooks: before render, after scene, after render, image.
/// </summary>
public sealed class Camera : Behaviour
{
    public float Depth { get; set; }
    public ClearMode Clear { get; set; } = ClearMode.Color;
    public Color Background { get; set; } = Color.Black;
    public int CullingMask { get; set; } = -1;
    public bool Orthographic { get; set; }
    /// <summary>Half the height of what an orthographic camera sees.</summary>
    public float OrthographicSize { get; set; } = 5;
    /// <summary>The vertical angle of view in degrees.</summary>
    public float FieldOfView { get; set; } = 60;
    public float Near { get; set; } = 0.3f;
    public float Far { get; set; } = 1000;
    /// <summary>The part of the target that it covers, from 0 to 1.</summary>
    public Rect Viewport { get; set; } = new(0, 0, 1, 1);
    public RenderTexture? Target { get; set; }
    /// <summary>Keeps a depth texture for shaders ("_CameraDepthTexture").</summary>
    public bool DepthTexture { get; set; }
    public float Aspect { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public void ResetAspect() => throw new NotImplementedException();
    public int PixelWidth => throw new NotImplementedException();
    public int PixelHeight => throw new NotImplementedException();

    /// <summary>Set, they stay until the reset.</summary>
    public Matrix4x4 View { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Matrix4x4 Projection { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public void ResetView() => throw new NotImplementedException();
    public void ResetProjection() => throw new NotImplementedException();

    /// <summary>The first enabled camera tagged "MainCamera".</summary>
    public static Camera? Main => throw new NotImplementedException();
    public static IReadOnlyList<Camera> All => throw new NotImplementedException();

    /// <summary>Draws now, also when it isn't enabled.</summary>
    public void Render() => throw new NotImplementedException();
    /// <summary>Draws everything with the shader in place of its own, matched by a tag's value when one is named.</summary>
    public void RenderWith(Shader shader, string tag = "") => throw new NotImplementedException();

    /// <summary>Viewport points lie between 0 and 1, screen points in pixels of the target; z is the distance.</summary>
    public Vector3 WorldToViewport(Vector3 world) => throw new NotImplementedException();
    public Vector3 ViewportToWorld(Vector3 viewport) => throw new NotImplementedException();
    public Vector3 WorldToScreen(Vector3 world) => throw new NotImplementedException();
    public Vector3 ScreenToWorld(Vector3 screen) => throw new NotImplementedException();
    public Ray ScreenToRay(Vector2 screen) => throw new NotImplementedException();
}
