using System.Numerics;
using Engine;

namespace Kestrun.UI;

/// <summary>
/// Text with links that can be clicked and pictures between its words, which a <see cref="KxSpriteGraphic"/> on its object or
/// below draws. As players write into it, nothing of it leaves the rectangle.
/// </summary>
public sealed partial class KxLinkText : Text, IPointerClick
{
    private const int CORNERS = 4;

    private static readonly VertexBuilder mSprites = new();

    private KxSpriteGraphic? mSpriteGraphic;
    private KxLinkClickEvent? mOnLinkClick;

    /// <summary>Gets the data of the link that was clicked.</summary>
    public KxLinkClickEvent onlinkClick => mOnLinkClick ??= new();

    /// <summary>The pointer meets nothing but its links, and reaches through all else what lies behind.</summary>
    public bool LinksOnly { get; set; }

    protected override string ShownText => mTextParsed;

    /// <summary>Reads the text anew, too.</summary>
    public override void MarkDirty()
    {
        base.MarkDirty();
        ParseText();
    }

    public override bool IsHit(Vector2 screen, Camera? camera) => !LinksOnly || FindLink(screen, camera) is not null;

    public void OnPointerClick(PointerEvent e)
    {
        if (FindLink(e.Position, e.Camera) is { } link)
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
        builder.TrimQuads(Rect.Rect);
        foreach (LinkInfo link in mLinkInfos)
            UpdateLinkBoxes(link);
        if (mSpriteGraphic != null)
            DrawSprites(mSpriteGraphic);
    }

    private LinkInfo? FindLink(Vector2 screen, Camera? camera)
    {
        if (!Rect.FromScreen(screen, camera, out Vector2 place))
            return null;
        foreach (LinkInfo link in mLinkInfos)
            foreach (Rect box in link.boxes)
                if (box.Contains(place))
                    return link;
        return null;
    }

    /// <summary>One around the letters of each line.</summary>
    private void UpdateLinkBoxes(LinkInfo link)
    {
        link.boxes.Clear();
        int start = link.startIndex / CORNERS, end = Math.Min(link.endIndex / CORNERS + 1, Generator.VisibleCharacters);
        for (int i = 0; i < Generator.Lines.Count && start < end; i++)
        {
            int next = i + 1 < Generator.Lines.Count ? Generator.Lines[i + 1].Start : end;
            if (next <= start)
                continue;
            link.boxes.Add(BoxAround(start, Math.Min(next, end)));
            start = next;
        }
    }

    private Rect BoxAround(int start, int end)
    {
        Vector2 min = new(float.PositiveInfinity), max = new(float.NegativeInfinity);
        for (int i = start * CORNERS; i < end * CORNERS; i++)
        {
            Vector2 corner = Generator.Vertices[i].Position.AsVector2();
            (min, max) = (Vector2.Min(min, corner), Vector2.Max(max, corner));
        }
        return new(min.X, min.Y, max.X - min.X, max.Y - min.Y);
    }

    /// <summary>Puts a picture into each gap that the text left for one.</summary>
    private void DrawSprites(KxSpriteGraphic graphic)
    {
        mSprites.Clear();
        if (graphic.spriteAsset is { listSpriteInfor.Count: > 0 } asset && asset.texSource != null)
        {
            Vector2 size = new(asset.texSource.Width, asset.texSource.Height);
            foreach (SpriteTagInfor tag in mListTagInfor)
            {
                UIVertex upper = Generator.Vertices[tag.index * CORNERS + 1], lower = Generator.Vertices[tag.index * CORNERS + 3];
                // What the engine doesn't take for a tag has a letter there.
                if (upper.Coordinates != lower.Coordinates)
                    continue;
                Vector2 place = lower.Position.AsVector2(), extent = upper.Position.AsVector2() - place;
                Rect source = asset.Find(tag.name).rect;
                mSprites.AddQuad(new(place.X, place.Y, extent.X, extent.Y),
                    new(source.X / size.X, source.Y / size.Y, source.Width / size.X, source.Height / size.Y), Color.White);
            }
            mSprites.TrimQuads(Rect.Rect);
        }

        var mesh = new Mesh { Positions = [.. mSprites.Vertices.Select(vertex => vertex.Position)] };
        mesh.SetCoordinates(0, [.. mSprites.Vertices.Select(vertex => vertex.Coordinates)]);
        mesh.SetTriangles(0, [.. mSprites.Indices]);
        graphic.mesh = mesh;
    }

    public sealed class KxLinkClickEvent
    {
        private Action<string>? mListeners;

        public void AddListener(Action<string> listener) => mListeners += listener;
        public void RemoveListener(Action<string> listener) => mListeners -= listener;
        public void Invoke(string data) => mListeners?.Invoke(data);
    }
}
