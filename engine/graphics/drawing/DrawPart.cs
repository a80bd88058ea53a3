namespace Engine;

/// <summary>One part of a draw list: a submesh, or a range of a buffer's indices.</summary>
internal struct DrawPart
{
    /// <summary>
    /// The renderer that added the part, for error messages; null if the part was added without a renderer.
    /// </summary>
    public Renderer? Renderer;
    public Mesh? Mesh;
    public DrawBuffer? Buffer;
    /// <summary>
    /// The first index in the buffer or in the mesh. If <see cref="Count"/> is 0, this is the number of a submesh,
    /// which is drawn as a whole.
    /// </summary>
    public int First;
    public int Count;
    /// <summary>
    /// True if <see cref="First"/> and <see cref="Count"/> refer to <see cref="TriangleGroups"/> instead of indices.
    /// </summary>
    public bool HasRanges;
    public Material Material;
    public Shader Shader;
    /// <summary>Replaces the material's "_MainTex"; null keeps it.</summary>
    public Texture? Texture;
    public Matrix4x4 Transform;
    public int Layer;
    /// <summary>The index of the first bone in the draw list; -1 if the part has no bones.</summary>
    public int FirstBone;
    public int LightMapIndex;
    public Vector4 LightMapOffset;
    public bool IsMirrored;
    /// <summary>True if a skinned mesh is drawn with fewer triangles. Each of them then covers only a few pixels.</summary>
    public bool HasSmallTriangles;
    public Lighting Lighting;
    public (int X, int Y, int Width, int Height)? Scissor;

    public readonly bool IsShadowed => Lighting == Lighting.Shadowed;

    /// <summary>True if the current value of <see cref="Lighting"/> can occur for this renderer and shader.</summary>
    public readonly bool CanHaveLighting => Lighting switch
    {
        Lighting.Full => true,
        Lighting.Shadowed => CanReceiveShadows,
        _ => CanBeSunless,
    };

    private readonly bool CanBeSunless => Shader.HasSunlessVariant && Mesh is { Cells: not null };
    private readonly bool IsSkinned => FirstBone >= 0;
    private readonly bool HasMesh => Mesh is not null;
    private readonly bool HasFlatShadedMesh => Mesh is { IsFlatShaded: true };
    private readonly bool CanReceiveShadows => Renderer is { ReceiveShadows: true };

    /// <summary>
    /// True if both parts use the same shader variants, so that the graphics driver only has to prepare them once.
    /// </summary>
    public readonly bool HasSameVariants(in DrawPart other) =>
        ReferenceEquals(Material, other.Material) && ReferenceEquals(Texture, other.Texture)
        && Layer == other.Layer && LightMapIndex == other.LightMapIndex
        && HasMesh == other.HasMesh && IsSkinned == other.IsSkinned
        && HasFlatShadedMesh == other.HasFlatShadedMesh && CanBeSunless == other.CanBeSunless
        && CanReceiveShadows == other.CanReceiveShadows;

    /// <summary>
    /// True if another part can be drawn in the same call: it has the same mesh, or its indices follow in the same
    /// buffer.
    /// </summary>
    /// <param name="joinedCount">The number of indices of this part and of the parts that were already joined to it.</param>
    public readonly bool CanJoin(in DrawPart other, int joinedCount)
    {
        if (!ReferenceEquals(Mesh, other.Mesh) || !ReferenceEquals(Buffer, other.Buffer))
            return false;
        // Equal meshes become instances of one draw call. In a buffer, the next part must begin where this one ends.
        bool hasMatchingIndices = HasMesh
            ? !HasRanges && !other.HasRanges && other.First == First && other.Count == Count
            : other.First == First + joinedCount && Transform == other.Transform;
        return hasMatchingIndices
            && ReferenceEquals(Material, other.Material) && ReferenceEquals(Shader, other.Shader)
            && ReferenceEquals(Texture, other.Texture) && Layer == other.Layer && LightMapIndex == other.LightMapIndex
            && IsSkinned == other.IsSkinned && Lighting == other.Lighting
            && IsMirrored == other.IsMirrored && Scissor == other.Scissor;
    }
}
