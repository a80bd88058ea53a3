using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// A text or image that hangs at a position of the world, but has the same size on the screen at any distance. It is
/// rebuilt at most once in a frame, even if several properties have changed.
/// </summary>
public abstract class KxHudMesh
{
    /// <summary>The layer of all HUD meshes. Only the HUD camera draws it.</summary>
    public const string LAYER = "Hud";

    /// <summary>
    /// A texture coordinate beyond the right edge of every texture. It is the end of the visible part if the whole
    /// image is visible.
    /// </summary>
    private const float NO_END = 2;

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
    private bool mIsActive;
    private bool mIsOwnerVisible;

    protected KxHudMesh(IHudSpace space)
    {
        Space = space;
        mIdleName = GetType().FullName!.ToLowerInvariant();
        mGO = new SceneObject(mIdleName) { Layer = Layers.IndexOf(LAYER) };
        mRenderer = mGO.AddComponent<HudRenderer>();
    }

    public enum HudEffectType { Normal = 0, Outline = 1 }

    /// <summary>
    /// Meshes with the same tag can be shown, hidden and destroyed together. The tag is usually an entity's ID.
    /// </summary>
    public long tagId { get; private set; }
    /// <summary>The ID of this mesh, or -1 if it is unused.</summary>
    public int instanceId { get; private set; } = -1;
    /// <summary>The kind of the mesh, as its creator has named it, for example "name" or "mark".</summary>
    public string name { get; private set; } = "";
    /// <summary>The size in units of the interface design, as of the last rebuild.</summary>
    public Vector2 hudSize { get; protected set; }

    /// <summary>True if the mesh is shown and in front of the camera. Other objects may still hide it.</summary>
    internal bool IsVisible => IsInFront && mRenderer.Enabled;
    /// <summary>
    /// True if the mesh is active and in front of the camera, although it may be hidden by <see cref="Show"/>.
    /// </summary>
    internal bool IsInFront => mGO != null && mGO.ActiveInHierarchy && Distance > 0;
    /// <summary>The distance from the main camera. It is 0 or negative for a mesh behind the camera.</summary>
    internal float Distance => mGO.Transform.Position.Z;
    /// <summary>The area that the mesh covers in the HUD space.</summary>
    internal Rect Area
    {
        get
        {
            Bounds box = mRenderer.Bounds;
            return new(box.Min.X, box.Min.Y, box.Max.X - box.Min.X, box.Max.Y - box.Min.Y);
        }
    }

    internal Vector3 AnchorPos => mAnchorPos;
    /// <summary>True if the camera can't see the owner because a wall hides it or because it is too far away.</summary>
    internal bool IsOwnerOutOfSight { get; set; }
    /// <summary>True if the mesh doesn't overlap others that have a higher priority.</summary>
    internal bool HasRoom { get; set; }
    /// <summary>True if the mesh is hidden only because a sign is in front of it.</summary>
    internal bool IsBehindSign { get; set; }

    /// <summary>How far the mesh is currently moved up from its position, in units of the HUD space.</summary>
    internal float Lift { get; private set; }

    /// <summary>
    /// 1 for a visible mesh, 0 for one that is hidden to make room for others, and values between them while it fades.
    /// </summary>
    public float Opacity { get => mRenderer.Opacity; set => mRenderer.Opacity = value; }

    protected IHudSpace Space { get; }
    protected bool IsMeshDirty { get; private set; }
    protected HudEffectType EffectType { get; private set; }

    /// <summary>
    /// Prepares the mesh for a new use. Properties that aren't set again keep their values from the last use.
    /// </summary>
    public void Reactive(string name, long tagId)
    {
        this.tagId = tagId;
        this.name = name;
        mGO.Name = name;
        Opacity = 1;
        // Assume that the camera can see the owner. The HUD checks this later.
        IsOwnerOutOfSight = false;
        HasRoom = true;
        Lift = 0;
        // An invisible owner, or SetActive(false), deactivates the whole mesh. Show(false) only stops drawing it.
        mIsOwnerVisible = true;
        SetActive(true);
        Show(true);
        SceneObject? container = Space.GetTagContainer(tagId);
        if (container != null)
        {
            SetParent(container);
            // Draw an image over those that the entity already has, for example an icon over its tile. Without an order, this
            // would depend on which unused mesh is used again.
            mRenderer.Order = container.Transform.ChildCount;
        }
        instanceId = Space.GenerateInstanceId();
    }

    /// <summary>Deactivates the mesh and keeps it for its next use.</summary>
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

    /// <summary>
    /// Updates the position and the changed properties. Must be called in each frame, even while the mesh is hidden.
    /// </summary>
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

    /// <summary>Activates or deactivates the mesh. It stays invisible while its owner is invisible.</summary>
    public void SetActive(bool isActive)
    {
        mIsActive = isActive;
        UpdateActive();
    }

    /// <summary>
    /// Sets whether the mesh's owner is visible. The mesh is active only if its owner is visible and its creator has
    /// activated it.
    /// </summary>
    public void SetOwnerVisible(bool isVisible)
    {
        mIsOwnerVisible = isVisible;
        UpdateActive();
    }

    private void UpdateActive()
    {
        if (mGO != null)
            mGO.SetActive(mIsActive && mIsOwnerVisible);
    }

    /// <summary>
    /// Shows or hides the mesh. In contrast to <see cref="SetActive"/>, a hidden mesh continues to be updated.
    /// </summary>
    public void Show(bool isShown)
    {
        if (mRenderer != null)
            mRenderer.Enabled = isShown;
    }

    [Given] public void SetTagId(int tagId) => this.tagId = tagId;
    public void SetAnchorPos(Vector3 position) => mAnchorPos = position;
    public void SetAnchorOffset(Vector3 offset) => mAnchorOffset = offset;

    /// <param name="offset">The offset in units of the interface design.</param>
    public void SetPixelOffset(Vector2 offset)
    {
        mPixelOffset = offset;
        if (mRenderer != null)
            mRenderer.Offset = offset * Space.unitPerPixel;
    }

    /// <summary>Sets which point of the mesh lies at its position.</summary>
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

    /// <param name="size">The width of the outline in units of the interface design.</param>
    public void SetOutline(Color color, float size)
    {
        mOutlineCol = color;
        mOutlineSize = size;
        if (EffectType == HudEffectType.Outline)
            MarkMeshDirty();
    }

    public void MarkMeshDirty() => IsMeshDirty = true;
    public void MarkMaterialDirty() => mIsMaterialDirty = true;

    /// <summary>Rebuilds the mesh immediately instead of in the next frame.</summary>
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

    /// <summary>Moves the mesh until its position is calculated again in the next frame.</summary>
    internal void Move(Vector2 offset) => mGO.Transform.Position += new Vector3(offset, 0);

    /// <summary>
    /// Moves the mesh up from its normal position. Must be called in each frame, because each frame calculates the
    /// position again.
    /// </summary>
    internal void SetLift(float lift)
    {
        Lift = lift;
        Move(new(0, lift));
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

    /// <summary>Calculates the mesh's size and content before it is drawn.</summary>
    /// <returns>False if this isn't possible. Then the mesh stays as it was.</returns>
    protected abstract bool PrepareMesh();

    /// <summary>Adds all parts of the mesh by calling <see cref="AddCells"/>.</summary>
    /// <param name="outlineWidth">The width of the outline, by which each part is enlarged; 0 for the mesh itself.</param>
    protected abstract void DrawMesh(Color color, float outlineWidth);

    protected abstract Material? UpdateMaterial();

    /// <summary>Returns the lower left corner of a mesh with this size, relative to the mesh's position.</summary>
    protected Vector2 CalcOriginOffset(Vector2 size)
    {
        if (mAnchorType is < 0 or > TextAlign.LowerRight)
            return default;
        // TextAlign lists three rows from top to bottom, and each row from left to right.
        int column = (int)mAnchorType % 3;
        int rowFromBottom = 2 - (int)mAnchorType / 3;
        return size * new Vector2(column, rowFromBottom) / -2;
    }

    /// <summary>Adds a part of a texture, divided into a grid of cells that can be stretched independently.</summary>
    /// <param name="borders">The borders of the grid's columns and rows, in units of the interface design.</param>
    /// <param name="coordinates">The same borders as texture coordinates.</param>
    /// <param name="density">
    /// The range of texture coordinates for one unit of the design, in cells that aren't stretched.
    /// </param>
    /// <param name="fill">The visible part of the width, from 0 to 1.</param>
    protected void AddCells(
        Color color, float outlineWidth, Span<Vector2> borders, Span<Vector2> coordinates, Vector2 density, float fill = 1)
    {
        bool isWholeWidthVisible = outlineWidth > 0 || fill >= 1;
        float end = isWholeWidthVisible ? NO_END : GetFillEnd(fill, borders, coordinates);
        // The shader reads the width of the outline in pixels, the end of the visible part, and the area of the texture.
        var corner = new UIVertex
        {
            Color = color,
            Coordinates1 = new(outlineWidth * Space.pixelScale, end),
            Tangent = new(coordinates[0], coordinates[^1].X, coordinates[^1].Y),
        };

        // Enlarge the grid by the outline on every side.
        borders[0] -= new Vector2(outlineWidth);
        borders[^1] += new Vector2(outlineWidth);
        coordinates[0] -= density * outlineWidth;
        coordinates[^1] += density * outlineWidth;

        for (int row = 1; row < borders.Length; row++)
            for (int column = 1; column < borders.Length; column++)
                AddCell(corner, borders, coordinates, column, row);
    }

    /// <summary>Adds the cell whose upper right corner is at these borders.</summary>
    /// <param name="corner">The values that all corners have in common.</param>
    private void AddCell(in UIVertex corner, Span<Vector2> borders, Span<Vector2> coordinates, int column, int row)
    {
        // Lower left, upper left, upper right, lower right.
        Span<UIVertex> corners = [corner, corner, corner, corner];
        for (int i = 0; i < corners.Length; i++)
        {
            bool isRight = i is 2 or 3;
            bool isUpper = i is 1 or 2;
            int x = isRight ? column : column - 1;
            int y = isUpper ? row : row - 1;
            corners[i].Position = new Vector3(borders[x].X, borders[y].Y, 0) * Space.unitPerPixel;
            corners[i].Coordinates = new(coordinates[x].X, coordinates[y].Y);
        }
        mRenderer.Shape.AddQuad(corners);
    }

    /// <summary>Returns the texture coordinate where the visible part ends.</summary>
    private static float GetFillEnd(float fill, Span<Vector2> borders, Span<Vector2> coordinates)
    {
        float end = float.Lerp(borders[0].X, borders[^1].X, fill);
        int column = 1;
        while (column < borders.Length - 1 && end > borders[column].X)
            column++;
        float width = Math.Max(borders[column].X - borders[column - 1].X, float.Epsilon);
        return float.Lerp(coordinates[column - 1].X, coordinates[column].X, (end - borders[column - 1].X) / width);
    }

    private void UpdateMesh()
    {
        if (!PrepareMesh())
            return;
        mRenderer.Shape.Clear();
        // Draw all outlines first, because each one extends over the neighbouring letters.
        if (EffectType == HudEffectType.Outline)
            DrawMesh(mOutlineCol with { A = mColor.A }, mOutlineSize);
        DrawMesh(mColor, outlineWidth: 0);
        mRenderer.Offset = mPixelOffset * Space.unitPerPixel;
        mRenderer.UpdateBounds();
    }
}
