using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// Something flat that hangs at a place of the world, and is as large on the screen from near and far. Whatever is changed
/// about it in a frame, it is built once.
/// </summary>
public abstract class KxHudMesh
{
    /// <summary>The layer that only their own camera sees.</summary>
    public const string LAYER = "Hud";

    /// <summary>Right of every texture.</summary>
    private const float EVERYTHING = 2;

    private readonly string mIdleName;
    private readonly SceneObject mGO;
    private readonly HudRenderer mRenderer;
    private Vector3 mAnchorPos;
    private Vector3 mAnchorOffset;
    private Vector2 mPixelOffset;
    private TextAlign mAnchorType = TextAlign.LowerCenter;
    private Color mColor = Color.White;
    private Color mOutlineCol = Color.Black;
    private float mOutlineSize = 1;
    private bool mIsMaterialDirty;
    private bool mIsWanted;
    private bool mIsBodySeen;

    protected KxHudMesh(IHudSpace space)
    {
        Space = space;
        mIdleName = GetType().FullName!.ToLowerInvariant();
        mGO = new SceneObject(mIdleName) { Layer = Layers.IndexOf(LAYER) };
        mRenderer = mGO.AddComponent<HudRenderer>();
    }

    public enum HudEffectType { Normal = 0, Outline = 1 }

    /// <summary>Those of one tag come and go together. Most often it is an entity's id.</summary>
    public long tagId { get; private set; }
    /// <summary>-1 for one that nobody uses.</summary>
    public int instanceId { get; private set; } = -1;
    /// <summary>What whoever made it calls it.</summary>
    public string name { get; private set; } = "";
    /// <summary>In units of the design, as it was built last.</summary>
    public Vector2 hudSize { get; protected set; }

    /// <summary>Somebody would see it if nothing lay before it.</summary>
    internal bool IsSeen => IsAhead && mRenderer.Enabled;
    /// <summary>Whoever has it could be seen, though it may be switched off itself.</summary>
    internal bool IsAhead => mGO != null && mGO.ActiveInHierarchy && Distance > 0;
    /// <summary>From the eye; not above 0 for what lies behind it.</summary>
    internal float Distance => mGO.Transform.Position.Z;
    /// <summary>What it covers, in the space of all of them.</summary>
    internal Rect Place
    {
        get
        {
            Bounds box = mRenderer.Bounds;
            return new(box.Min.X, box.Min.Y, box.Max.X - box.Min.X, box.Max.Y - box.Min.Y);
        }
    }

    internal Vector3 AnchorPos => mAnchorPos;
    /// <summary>Whoever has it can't be seen from here.</summary>
    internal bool IsHidden { get; set; }
    /// <summary>It doesn't lie on others that are nearer.</summary>
    internal bool HasRoom { get; set; }

    /// <summary>By how much it hangs above its place, for now, in the space of all of them.</summary>
    internal float Lift { get; private set; }

    /// <summary>1 for one that is seen, 0 for one that makes room for others.</summary>
    public float Opacity { get => mRenderer.Opacity; set => mRenderer.Opacity = value; }

    protected IHudSpace Space { get; }
    protected bool IsMeshDirty { get; private set; }
    protected HudEffectType EffectType { get; private set; }

    /// <summary>Begins a new use. What isn't set again stays as it was in the last one.</summary>
    public void Reactive(string name, long tagId)
    {
        this.tagId = tagId;
        mGO.Name = this.name = name;
        Opacity = 1;
        IsHidden = false;
        HasRoom = true;
        Lift = 0;
        mIsBodySeen = true;
        SetActive(true);
        Show(true);
        SceneObject? container = Space.GetTagContainer(tagId);
        if (container != null)
            SetParent(container);
        instanceId = Space.GenerateInstanceId();
    }

    /// <summary>Waits for its next use.</summary>
    public virtual void Inactive()
    {
        mGO.Name = mIdleName;
        SetActive(false);
        SetParent(Space.GetPoolContainer());
        mRenderer.Shape.Clear();
        mRenderer.SharedMaterial = null;
        instanceId = -1;
    }

    public void Destroy() => EngineObject.Destroy(mGO);

    /// <summary>Once in every frame, also while it is hidden.</summary>
    public void Loop()
    {
        UpdatePosition();
        ApplyModification();
    }

    public void SetParent(SceneObject? parent)
    {
        if (mGO == null)
            return;
        mGO.Transform.SetParent(parent == null ? null : parent.Transform);
        CommonHelper.ResetTransform(mGO.Transform);
    }

    /// <summary>Whoever made it wants it to be there.</summary>
    public void SetActive(bool isActive)
    {
        mIsWanted = isActive;
        UpdateActive();
    }

    /// <summary>Whom it hangs above is seen himself. Both have to hold.</summary>
    public void SetBodySeen(bool isSeen)
    {
        mIsBodySeen = isSeen;
        UpdateActive();
    }

    private void UpdateActive()
    {
        if (mGO != null)
            mGO.SetActive(mIsWanted && mIsBodySeen);
    }

    /// <summary>Hidden in this way, it still moves and changes.</summary>
    public void Show(bool isShown)
    {
        if (mRenderer != null)
            mRenderer.Enabled = isShown;
    }

    [Given] public void SetTagId(int tagId) => this.tagId = tagId;
    public void SetAnchorPos(Vector3 position) => mAnchorPos = position;
    public void SetAnchorOffset(Vector3 offset) => mAnchorOffset = offset;

    /// <param name="offset">In units of the design.</param>
    public void SetPixelOffset(Vector2 offset)
    {
        mPixelOffset = offset;
        if (mRenderer != null)
            mRenderer.Offset = offset * Space.unitPerPixel;
    }

    /// <summary>Which point of it hangs at the place.</summary>
    public void SetAnchorType(TextAlign anchorType)
    {
        if (mAnchorType == anchorType)
            return;
        mAnchorType = anchorType;
        MarkMeshDirty();
    }

    public void SetColor(Color color)
    {
        if (mColor == color)
            return;
        mColor = color;
        MarkMeshDirty();
    }

    public void SetEffectType(HudEffectType effectType)
    {
        if (EffectType == effectType)
            return;
        EffectType = effectType;
        MarkMeshDirty();
        MarkMaterialDirty();
    }

    /// <param name="size">How far it reaches beyond the shape, in units of the design.</param>
    public void SetOutline(Color color, float size)
    {
        mOutlineCol = color;
        mOutlineSize = size;
        if (EffectType == HudEffectType.Outline)
            MarkMeshDirty();
    }

    public void MarkMeshDirty() => IsMeshDirty = true;
    public void MarkMaterialDirty() => mIsMaterialDirty = true;

    /// <summary>Builds it anew without waiting for the next frame.</summary>
    [Given]
    public void ForceUpdate()
    {
        MarkMeshDirty();
        MarkMaterialDirty();
        ApplyModification();
    }

    public void UpdatePosition()
    {
        if (mGO != null && GlobalContext.mainCamera != null)
            mGO.Transform.Position = Space.CalcHudPosition(mAnchorPos + mAnchorOffset);
    }

    /// <summary>Until its place is reckoned anew, in the next frame.</summary>
    internal void Shift(Vector2 way) => mGO.Transform.Position += new Vector3(way, 0);

    /// <summary>Until the next frame, which begins at its place again.</summary>
    /// <param name="most">How far it goes at once.</param>
    internal void Raise(float lift, float most)
    {
        Lift += Math.Clamp(lift - Lift, -most, most);
        Shift(new(0, Lift));
    }

    public void ApplyModification()
    {
        if (IsMeshDirty && mRenderer != null)
            UpdateMesh();
        IsMeshDirty = false;
        if (mIsMaterialDirty && mRenderer != null)
            mRenderer.SharedMaterial = UpdateMaterial();
        mIsMaterialDirty = false;
    }

    /// <summary>Looks what there is to draw.</summary>
    /// <returns>False when that can't be said, and what was there stays.</returns>
    protected abstract bool Prepare();

    /// <summary>Adds all of it by <see cref="AddCells"/>.</summary>
    /// <param name="reach">How far each part goes on beyond its edge, for an outline.</param>
    protected abstract void Draw(Color color, float reach);

    protected abstract Material? UpdateMaterial();

    /// <summary>The lower left corner of something so large, seen from the point that hangs at the place.</summary>
    protected Vector2 CalcOriginOffset(Vector2 size) => mAnchorType is >= 0 and <= TextAlign.LowerRight
        ? size * new Vector2((int)mAnchorType % 3, 2 - (int)mAnchorType / 3) / -2
        : default;

    /// <summary>Adds a part of a texture, in one piece or in several that are stretched by themselves.</summary>
    /// <param name="places">Where its columns and rows begin and end, in units of the design.</param>
    /// <param name="coordinates">The same in the texture.</param>
    /// <param name="density">What a unit covers of the texture where nothing is stretched.</param>
    /// <param name="fill">How much of its width is seen.</param>
    protected void AddCells(
        Color color, float reach, Span<Vector2> places, Span<Vector2> coordinates, Vector2 density, float fill = 1)
    {
        var corner = new UIVertex
        {
            Color = color,
            Coordinates1 = new(reach * Space.pixelScale, reach > 0 || fill >= 1 ? EVERYTHING : EndOf(fill, places, coordinates)),
            Tangent = new(coordinates[0], coordinates[^1].X, coordinates[^1].Y),
        };
        (places[0], places[^1]) = (places[0] - new Vector2(reach), places[^1] + new Vector2(reach));
        (coordinates[0], coordinates[^1]) = (coordinates[0] - density * reach, coordinates[^1] + density * reach);
        for (int row = 1; row < places.Length; row++)
            for (int column = 1; column < places.Length; column++)
                AddCell(corner, places, coordinates, column, row);
    }

    private void AddCell(in UIVertex corner, Span<Vector2> places, Span<Vector2> coordinates, int column, int row)
    {
        Span<UIVertex> corners = [corner, corner, corner, corner];
        for (int i = 0; i < corners.Length; i++)
        {
            int x = i < 2 ? column - 1 : column, y = i is 1 or 2 ? row : row - 1;
            corners[i].Position = new Vector3(places[x].X, places[y].Y, 0) * Space.unitPerPixel;
            corners[i].Coordinates = new(coordinates[x].X, coordinates[y].Y);
        }
        mRenderer.Shape.AddQuad(corners);
    }

    /// <summary>Where in the texture the part ends that is seen.</summary>
    private static float EndOf(float fill, Span<Vector2> places, Span<Vector2> coordinates)
    {
        float end = float.Lerp(places[0].X, places[^1].X, fill);
        int column = 1;
        while (column < places.Length - 1 && end > places[column].X)
            column++;
        float width = Math.Max(places[column].X - places[column - 1].X, float.Epsilon);
        return float.Lerp(coordinates[column - 1].X, coordinates[column].X, (end - places[column - 1].X) / width);
    }

    private void UpdateMesh()
    {
        if (!Prepare())
            return;
        mRenderer.Shape.Clear();
        // All outlines lie below all else, for they reach over to the next letter.
        if (EffectType == HudEffectType.Outline)
            Draw(mOutlineCol with { A = mColor.A }, mOutlineSize);
        Draw(mColor, 0);
        mRenderer.Offset = mPixelOffset * Space.unitPerPixel;
        mRenderer.Settle();
    }
}
