namespace Engine;

/// <summary>One thing to draw: a submesh, or a run of a buffer's indices.</summary>
internal struct DrawPart
{
    /// <summary>Whose it is, to be blamed when it can't be drawn; null for what was drawn by hand.</summary>
    public Renderer? Renderer;
    public Mesh? Mesh;
    public DrawBuffer? Buffer;
    /// <summary>The first index in the buffer, or of the mesh's; without a count, the submesh.</summary>
    public int First;
    public int Count;
    /// <summary>First and count are those of <see cref="MeshRuns"/>, not of indices.</summary>
    public bool HasRuns;
    public Material Material;
    public Shader Shader;
    /// <summary>Takes the place of the material's "_MainTex".</summary>
    public Texture? Texture;
    public Matrix4x4 Transform;
    public int Layer;
    /// <summary>In the list's bones; -1 for what no bones move.</summary>
    public int FirstBone;
    public int LightMap;
    public Vector4 LightMapOffset;
    public bool IsMirrored;
    /// <summary>A body with fewer triangles than its mesh: they are as small as its place in the picture lets them be.</summary>
    public bool IsFine;
    public Lighting Lighting;
    public (int X, int Y, int Width, int Height)? Scissor;

    public readonly bool IsShadowed => Lighting == Lighting.Shadowed;

    /// <summary>Whether some of it may be drawn as its lighting says.</summary>
    public readonly bool CanHaveLighting => Lighting switch
    {
        Lighting.Full => true,
        Lighting.Shadowed => Renderer is { ReceiveShadows: true },
        _ => IsPartlyDark,
    };

    private readonly bool IsPartlyDark => Shader.KnowsDark && Mesh is { Cells: not null };

    /// <summary>Whether nothing has to be made ready for it that another part doesn't need as well.</summary>
    public readonly bool IsRehearsedWith(in DrawPart other) =>
        ReferenceEquals(Material, other.Material) && ReferenceEquals(Texture, other.Texture) && Layer == other.Layer
        && Mesh is null == other.Mesh is null && FirstBone >= 0 == other.FirstBone >= 0 && LightMap == other.LightMap
        && Mesh is { IsFaceted: true } == other.Mesh is { IsFaceted: true }
        && IsPartlyDark == other.IsPartlyDark
        && Renderer is { ReceiveShadows: true } == other.Renderer is { ReceiveShadows: true };

    /// <summary>
    /// Whether another part can be drawn in the same call: the same mesh once more, or what follows in the same buffer.
    /// </summary>
    /// <param name="count">The indices of this part and of those that were joined to it.</param>
    public readonly bool IsJoinedBy(in DrawPart other, int count) =>
        ReferenceEquals(Mesh, other.Mesh) && ReferenceEquals(Buffer, other.Buffer)
        && (Mesh is null ? other.First == First + count && Transform == other.Transform
            : !HasRuns && !other.HasRuns && other.First == First && other.Count == Count)
        && ReferenceEquals(Material, other.Material) && ReferenceEquals(Shader, other.Shader)
        && ReferenceEquals(Texture, other.Texture) && Layer == other.Layer && LightMap == other.LightMap
        && FirstBone >= 0 == other.FirstBone >= 0 && Lighting == other.Lighting
        && IsMirrored == other.IsMirrored && Scissor == other.Scissor;
}
