namespace Engine;

/// <summary>Something that cameras draw. Works the same without a window, visibility included.</summary>
public abstract class Renderer : Component
{
    public bool Enabled { get; set; } = true;
    /// <summary>Active, enabled and inside a camera's view when cameras last looked.</summary>
    public bool IsVisible => throw new NotImplementedException();
    /// <summary>In world space, from the transform as it is now.</summary>
    public abstract Bounds Bounds { get; }

    /// <summary>As assigned, one a submesh; holes are allowed.</summary>
    public Material?[] SharedMaterials { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Material? SharedMaterial { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    /// <summary>This renderer's own copies, made on the first read and destroyed with it.</summary>
    public Material?[] Materials { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Material? Material { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }

    public int LightMapIndex { get; set; } = -1;
    /// <summary>Scale in x and y, offset in z and w.</summary>
    public Vector4 LightMapOffset { get; set; } = new(1, 1, 0, 0);
    /// <summary>Breaks ties between transparent renderers of one queue; higher is drawn later.</summary>
    public int Order { get; set; }

    /// <summary>Puts what is to be drawn into the camera's list; called for each camera that sees the bounds.</summary>
    internal virtual void Collect(Camera camera, DrawList list) { }
}

public sealed class MeshRenderer : Renderer
{
    public Mesh? Mesh { get; set; }
    public override Bounds Bounds => throw new NotImplementedException();
}

/// <summary>A mesh that bones move.</summary>
public sealed class SkinnedMeshRenderer : Renderer
{
    public Mesh? Mesh { get; set; }
    /// <summary>One for each bind pose; a hole counts as this renderer's own transform.</summary>
    public Transform?[] Bones { get; set; } = [];
    public Transform? RootBone { get; set; }
    /// <summary>Around the bones as they stand now.</summary>
    public override Bounds Bounds => throw new NotImplementedException();
}
