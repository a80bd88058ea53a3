using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// Several images above an entity that lie on top of each other, for example the background and the filling of a health
/// bar. The images must be in the same texture. Each image has its own position.
/// </summary>
public sealed class KxSpriteMesh(IHudSpace space) : KxHudMesh(space)
{
    /// <summary>
    /// An image with this value of <see cref="Sprite.PixelsPerUnit"/> has one pixel for each unit of the interface
    /// design.
    /// </summary>
    private const float DEFAULT_PIXELS = 100;

    private readonly List<SpriteInfo> mSprites = [];

    public enum SliceType
    {
        /// <summary>The image has its original size.</summary>
        Normal = 0,
        /// <summary>The image is stretched to any size, but its borders keep their width.</summary>
        Slice = 1,
    }

    /// <param name="fillAmount">The visible part of the width from the left, from 0 to 1.</param>
    public record struct SpriteInfo(Sprite? sprite, SliceType sliceType, Vector2 size, Vector2 offset, float fillAmount);

    public override void Inactive()
    {
        base.Inactive();
        mSprites.Clear();
    }

    /// <summary>
    /// Removes all images and shows only this one in its original size. Does nothing if it is already the only image,
    /// whatever its size.
    /// </summary>
    public void SetSprite(Sprite? sprite)
    {
        bool isOnlyImage = mSprites.Count == 1 && ReferenceEquals(mSprites[0].sprite, sprite);
        if (isOnlyImage)
            return;
        mSprites.Clear();
        AddSprite(sprite, SliceType.Normal, size: default, offset: default, fillAmount: 1);
    }

    public void AddSprite(Sprite? sprite, SliceType sliceType, Vector2 size, Vector2 offset, float fillAmount)
    {
        mSprites.Add(new(sprite, sliceType, size, offset, fillAmount));
        MarkMeshDirty();
        MarkMaterialDirty();
    }

    public void SetSpriteImage(int index, Sprite? sprite)
    {
        if (!CheckIndex(index))
            return;
        mSprites[index] = mSprites[index] with { sprite = sprite };
        MarkMeshDirty();
        MarkMaterialDirty();
    }

    public void SetSpriteFillAmount(int index, float fillAmount)
    {
        if (!CheckIndex(index))
            return;
        mSprites[index] = mSprites[index] with { fillAmount = fillAmount };
        MarkMeshDirty();
    }

    public void SetSpritePixelOffset(int index, Vector2 offset)
    {
        if (!CheckIndex(index))
            return;
        mSprites[index] = mSprites[index] with { offset = offset };
        MarkMeshDirty();
    }

    protected override Material? UpdateMaterial() =>
        mSprites.Count > 0 ? Space.GetOrCreatSpriteMaterial(mSprites[0].sprite, EffectType) : null;

    protected override bool PrepareMesh()
    {
        // The mesh has the size of its last image.
        foreach (SpriteInfo info in mSprites)
            if (info.sprite != null)
                hudSize = GetSize(info);
        return true;
    }

    protected override void DrawMesh(Color color, float outlineWidth)
    {
        foreach (SpriteInfo info in mSprites)
            if (info.sprite != null)
                DrawSprite(info, info.sprite, color, outlineWidth);
    }

    private void DrawSprite(in SpriteInfo info, Sprite sprite, Color color, float outlineWidth)
    {
        // The corners in units of the interface design.
        Vector2 size = GetSize(info);
        Vector2 start = RoundToPixel(CalcOriginOffset(size) + info.offset);
        Vector2 end = RoundToPixel(start + size);

        // The same corners as texture coordinates.
        Vector2 textureSize = new(sprite.Texture.Width, sprite.Texture.Height);
        Vector2 density = new Vector2(GetPixelsPerDesignUnit(sprite)) / textureSize;
        Vector2 from = new Vector2(sprite.Rect.XMin, sprite.Rect.YMin) / textureSize;
        Vector2 to = new Vector2(sprite.Rect.XMax, sprite.Rect.YMax) / textureSize;
        if (info.sliceType != SliceType.Slice)
        {
            AddCells(color, outlineWidth, [start, end], [from, to], density, info.fillAmount);
            return;
        }

        // Only the middle column and row of the grid are stretched.
        Vector2 lowerLeftBorder = new Vector2(sprite.Border.X, sprite.Border.Y) / textureSize;
        Vector2 upperRightBorder = new Vector2(sprite.Border.Z, sprite.Border.W) / textureSize;
        Span<Vector2> positions = [start, start + lowerLeftBorder / density, end - upperRightBorder / density, end];
        Span<Vector2> coordinates = [from, from + lowerLeftBorder, to - upperRightBorder, to];
        AddCells(color, outlineWidth, positions, coordinates, density, info.fillAmount);
    }

    private static Vector2 GetSize(in SpriteInfo info) =>
        info.sliceType == SliceType.Slice ? info.size : info.sprite!.Rect.Size / GetPixelsPerDesignUnit(info.sprite);

    /// <summary>
    /// Returns the number of pixels in an image for each unit of the interface design. It is higher in images for screens
    /// with a high pixel density.
    /// </summary>
    private static float GetPixelsPerDesignUnit(Sprite sprite) => sprite.PixelsPerUnit / DEFAULT_PIXELS;

    private Vector2 RoundToPixel(Vector2 position) => Vector2.Round(position * Space.pixelScale) / Space.pixelScale;

    private bool CheckIndex(int index)
    {
        if ((uint)index < (uint)mSprites.Count)
            return true;
        LogHelper.Error($"Set sprite fillamount failed. spriteIndex out of range.(sprinteIndex = {index}.)");
        return false;
    }
}
