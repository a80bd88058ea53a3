using System.Numerics;
using Engine;

namespace Kestrun.UI;

/// <summary>
/// A text with clickable links, and with images between the words. The images are drawn by a <see
/// cref="KxSpriteGraphic"/> on the same object or one of its children. Everything outside the element's rectangle is cut
/// off, because players can write any text.
/// </summary>
public sealed partial class KxLinkText : Text, IPointerClick
{
    private const int CORNERS = 4;

    private static readonly VertexBuilder mSprites = new();

    private KxSpriteGraphic? mSpriteGraphic;
    private KxLinkClickEvent? mOnLinkClick;

    /// <summary>Raised when a link is clicked. The handlers receive the link's data.</summary>
    public KxLinkClickEvent onlinkClick => mOnLinkClick ??= new();

    /// <summary>True if only the links can be clicked. Clicks on the rest of the text go to the element behind it.</summary>
    public bool LinksOnly { get; set; }

    protected override string ShownText => mTextParsed;

    /// <summary>Marks the element as changed, and parses the text again.</summary>
    public override void MarkDirty()
    {
        base.MarkDirty();
        ParseText();
    }

    public override bool IsHit(Vector2 screen, Camera? camera) => !LinksOnly || GetLinkAt(screen, camera) is not null;

    public void OnPointerClick(PointerEvent e)
    {
        LinkInfo? link = GetLinkAt(e.Position, e.Camera);
        if (link is not null)
            mOnLinkClick?.Invoke(link.data);
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (mSpriteGraphic == null)
            mSpriteGraphic = SceneObject.GetInChildren<KxSpriteGraphic>();
    }

    protected override void OnFillMesh(VertexBuilder builder)
    {
        base.OnFillMesh(builder);
        builder.ClipQuads(Rect.Rect);
        foreach (LinkInfo link in mLinkInfos)
            UpdateLinkBoxes(link);
        if (mSpriteGraphic != null)
            DrawSprites(mSpriteGraphic);
    }

    private LinkInfo? GetLinkAt(Vector2 screen, Camera? camera)
    {
        if (!Rect.TryGetLocalPoint(screen, camera, out Vector2 position))
            return null;
        foreach (LinkInfo link in mLinkInfos)
            foreach (Rect box in link.boxes)
                if (box.Contains(position))
                    return link;
        return null;
    }

    /// <summary>Creates a rectangle around the link's letters in each line.</summary>
    private void UpdateLinkBoxes(LinkInfo link)
    {
        // The link gets one box on each line that it touches. Its indices count the corners of the characters.
        link.boxes.Clear();
        int start = link.startIndex / CORNERS;
        int end = Math.Min(link.endIndex / CORNERS + 1, Generator.VisibleCharacters);
        for (int i = 0; i < Generator.Lines.Count && start < end; i++)
        {
            int nextLineStart = i + 1 < Generator.Lines.Count ? Generator.Lines[i + 1].Start : end;
            if (nextLineStart <= start)
                continue;
            link.boxes.Add(GetBounds(start, Math.Min(nextLineStart, end)));
            start = nextLineStart;
        }
    }

    private Rect GetBounds(int start, int end)
    {
        Vector2 min = new(float.PositiveInfinity);
        Vector2 max = new(float.NegativeInfinity);
        for (int i = start * CORNERS; i < end * CORNERS; i++)
        {
            Vector2 corner = Generator.Vertices[i].Position.AsVector2();
            min = Vector2.Min(min, corner);
            max = Vector2.Max(max, corner);
        }
        return new(min.X, min.Y, max.X - min.X, max.Y - min.Y);
    }

    /// <summary>Draws an image into each gap that the text contains for it.</summary>
    private void DrawSprites(KxSpriteGraphic graphic)
    {
        mSprites.Clear();
        SpriteAsset? asset = graphic.spriteAsset;
        if (asset is not null && asset.listSpriteInfor.Count > 0 && asset.texSource != null)
        {
            foreach (SpriteTagInfor tag in mListTagInfor)
                AddSprite(tag, asset, asset.texSource);
            mSprites.ClipQuads(Rect.Rect);
        }

        var mesh = new Mesh { Positions = [.. mSprites.Vertices.Select(vertex => vertex.Position)] };
        mesh.SetCoordinates(0, [.. mSprites.Vertices.Select(vertex => vertex.Coordinates)]);
        mesh.SetTriangles(0, [.. mSprites.Indices]);
        graphic.mesh = mesh;
    }

    private void AddSprite(SpriteTagInfor tag, SpriteAsset asset, Texture texture)
    {
        // Where the engine recognises a tag for an image, it leaves a gap in the text. The gap has the place of the
        // tag's first character. These are two opposite corners of that character.
        UIVertex upper = Generator.Vertices[tag.index * CORNERS + 1];
        UIVertex lower = Generator.Vertices[tag.index * CORNERS + 3];
        // All corners of a gap have the same texture coordinates. The corners of a letter have different ones. Then the
        // engine hasn't recognised the tag, and there is no gap for the image.
        if (upper.Coordinates != lower.Coordinates)
            return;

        Vector2 position = lower.Position.AsVector2();
        Vector2 size = upper.Position.AsVector2() - position;
        Rect pixels = asset.GetSprite(tag.name).rect;
        Rect coordinates = new(
            pixels.X / texture.Width, pixels.Y / texture.Height, pixels.Width / texture.Width, pixels.Height / texture.Height);
        mSprites.AddQuad(new(position.X, position.Y, size.X, size.Y), coordinates, Color.White);
    }

    public sealed class KxLinkClickEvent
    {
        private Action<string>? mListeners;

        public void AddListener(Action<string> listener) => mListeners += listener;
        public void RemoveListener(Action<string> listener) => mListeners -= listener;
        public void Invoke(string data) => mListeners?.Invoke(data);
    }
}
