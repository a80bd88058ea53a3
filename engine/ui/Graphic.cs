/*
 * Defines the visible interface elements and the mesh data they exchange. Image, RawImage and Text
 * derive from Graphic, and each fills a VertexBuilder in its own OnFillMesh. A MeshEffect receives
 * the same kind of builder in ModifyMesh, so it works on vertices and indices that are already
 * there. Hit testing is separate from the mesh: IsHit accepts every point by default, and a
 * subclass overrides it to narrow its rectangle.
 */
namespace Engine;

/// <summary>
/// This is a mutable struct, so the indexer of a vertex list returns a copy. To change a vertex,
/// read it, modify it and write it back to the same index.
/// </summary>
public struct UIVertex
{
    public Vector3 Position;
    public Color32 Color;
    public Vector2 Coordinates;
    public Vector2 Coordinates1;
    public Vector3 Normal;
    public Vector4 Tangent;
}

/// <summary>Collects the vertices and triangles of one element.</summary>
public sealed class VertexBuilder
{
    /// <summary>
    /// The list can't be replaced, but its content can be changed by any code that holds the
    /// builder.
    /// </summary>
    public List<UIVertex> Vertices { get; } = [];
    /// <summary>
    /// Entries are positions in Vertices. Removing or inserting a vertex shifts those after it, so
    /// the indices must be adapted too.
    /// </summary>
    public List<int> Indices { get; } = [];
    public void AddTriangle(int a, int b, int c) => throw new NotImplementedException();
    /// <summary>Lower left, upper left, upper right, lower right.</summary>
    public void AddQuad(ReadOnlySpan<UIVertex> corners) => throw new NotImplementedException();
    public void Clear() => throw new NotImplementedException();
}

/// <summary>A visible element. Its mesh is rebuilt only when it is marked dirty.</summary>
public abstract class Graphic : Behaviour
{
    /// <summary>
    /// This is the transform; the rectangle itself is Rect.Rect. With the transform's defaults
    /// (size 100 by 100, pivot 0.5) it reaches from -50 to 50 on both axes. The cast throws if the
    /// object has a plain transform.
    /// </summary>
    public RectTransform Rect => (RectTransform)Transform;
    /// <summary>
    /// Can be null, so check it before use.
    /// </summary>
    public Canvas? Canvas => throw new NotImplementedException();
    public virtual Color Color { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Material? Material { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    /// <summary>
    /// Stays null unless a subclass overrides it, so callers must handle elements without a
    /// texture.
    /// </summary>
    public virtual Texture? MainTexture => null;
    /// <summary>
    /// A plain property: setting it doesn't mark the mesh dirty.
    /// </summary>
    public bool RaycastTarget { get; set; } = true;

    public void MarkDirty() => throw new NotImplementedException();
    protected abstract void OnFillMesh(VertexBuilder builder);
    /// <summary>Whether the pointer at a screen point hits it, beyond lying in its rectangle.</summary>
    public virtual bool IsHit(Vector2 screen, Camera? camera) => true;
    public void CrossFadeAlpha(float alpha, float seconds) => throw new NotImplementedException();
}

/// <summary>Changes the mesh of the graphic on the same object after it was built.</summary>
public abstract class MeshEffect : Behaviour
{
    /// <summary>
    /// Public, unlike Graphic.OnFillMesh, so code outside the class hierarchy can call it. An
    /// effect that changes the number of vertices must keep the indices valid.
    /// </summary>
    public abstract void ModifyMesh(VertexBuilder builder);
}

/// <summary>
/// Simple has the value 0 and is therefore the default of an unset field. Reordering the names
/// changes their numbers.
/// </summary>
public enum ImageKind { Simple, Sliced, Tiled, Filled }
public enum FillMethod { Horizontal, Vertical, Radial360 }

public sealed class Image : Graphic
{
    public Sprite? Sprite { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public ImageKind Kind { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public FillMethod FillMethod { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    /// <summary>From left, bottom or the top clockwise; reversed when set.</summary>
    public bool FillReversed { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public float FillAmount { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public bool PreserveAspect { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public void SetNativeSize() => throw new NotImplementedException();
    protected override void OnFillMesh(VertexBuilder builder) => throw new NotImplementedException();
}

public sealed class RawImage : Graphic
{
    public Texture? Texture { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Rect UVRect { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    protected override void OnFillMesh(VertexBuilder builder) => throw new NotImplementedException();
}

/// <summary>Text with the tags color, size, b, i and quad.</summary>
public class Text : Graphic
{
    /// <summary>
    /// Virtual, so a subclass can intercept each read and write of the text.
    /// </summary>
    public virtual string Value { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public Font? Font { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public int FontSize { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public FontStyle Style { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public TextAlign Align { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public float LineSpacing { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public bool Rich { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public bool Wrap { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public bool Overflow { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    /// <summary>Shrinks the text until it fits, not below <see cref="MinSize"/>.</summary>
    public bool BestFit { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public int MinSize { get => throw new NotImplementedException(); set => throw new NotImplementedException(); }
    public float PreferredWidth => throw new NotImplementedException();
    public float PreferredHeight => throw new NotImplementedException();
    public TextGenerator Generator => throw new NotImplementedException();
    /// <summary>
    /// Not sealed, so a subclass of Text can override it again and call the base method for the
    /// text's own mesh.
    /// </summary>
    protected override void OnFillMesh(VertexBuilder builder) => throw new NotImplementedException();
}
