using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// Pictures above an entity, one over the other, such as a bar and what fills it. They come from one texture, and each
/// hangs at the same place by itself.
/// </summary>
public sealed class KxSpriteMesh(IHudSpace space) : KxHudMesh(space)
{
    /// <summary>Of a picture for a unit of the design.</summary>
    private const float USUAL_PIXELS = 100;

    private readonly List<SpriteInfo> mSprites = [];

    public enum SliceType
    {
        /// <summary>As large as the picture is.</summary>
        Normal = 0,
        /// <summary>As large as wanted: its edges keep their width.</summary>
        Slice = 1,
    }

    /// <param name="fillAmount">How much of it is seen from the left, 0 to 1.</param>
    public record struct SpriteInfo(Sprite? sprite, SliceType sliceType, Vector2 size, Vector2 offset, float fillAmount);

    public override void Inactive()
    {
        base.Inactive();
        mSprites.Clear();
    }

    /// <summary>This one alone.</summary>
    public void SetSprite(Sprite? sprite)
    {
        if (mSprites is [var only] && ReferenceEquals(only.sprite, sprite))
            return;
        mSprites.Clear();
        AddSprite(sprite, SliceType.Normal, default, default, 1);
    }

    public void AddSprite(Sprite? sprite, SliceType sliceType, Vector2 size, Vector2 offset, float fillAmount)
    {
        mSprites.Add(new(sprite, sliceType, size, offset, fillAmount));
        MarkMeshDirty();
        MarkMaterialDirty();
    }

    public void SetSpriteImage(int index, Sprite? sprite)
    {
        if (!Has(index))
            return;
        mSprites[index] = mSprites[index] with { sprite = sprite };
        MarkMeshDirty();
        MarkMaterialDirty();
    }

    public void SetSpriteFillAmount(int index, float fillAmount)
    {
        if (!Has(index))
            return;
        mSprites[index] = mSprites[index] with { fillAmount = fillAmount };
        MarkMeshDirty();
    }

    public void SetSpritePixelOffset(int index, Vector2 offset)
    {
        if (!Has(index))
            return;
        mSprites[index] = mSprites[index] with { offset = offset };
        MarkMeshDirty();
    }

    protected override Material? UpdateMaterial() =>
        mSprites is [var first, ..] ? Space.GetOrCreatSpriteMaterial(first.sprite, EffectType) : null;

    protected override bool Prepare()
    {
        foreach (SpriteInfo info in mSprites)
            if (info.sprite != null)
                hudSize = SizeOf(info);
        return true;
    }

    protected override void Draw(Color color, float reach)
    {
        foreach (SpriteInfo info in mSprites)
            if (info.sprite != null)
                Draw(info, info.sprite, color, reach);
    }

    private void Draw(in SpriteInfo info, Sprite sprite, Color color, float reach)
    {
        Vector2 texture = new(sprite.Texture.Width, sprite.Texture.Height), density = new Vector2(PixelsOf(sprite)) / texture;
        Vector2 start = ToPixel(CalcOriginOffset(SizeOf(info)) + info.offset), end = ToPixel(start + SizeOf(info));
        Vector2 from = new(sprite.Rect.XMin, sprite.Rect.YMin), to = new(sprite.Rect.XMax, sprite.Rect.YMax);
        (from, to) = (from / texture, to / texture);
        if (info.sliceType != SliceType.Slice)
        {
            AddCells(color, reach, [start, end], [from, to], density, info.fillAmount);
            return;
        }
        Vector2 first = new Vector2(sprite.Border.X, sprite.Border.Y) / texture;
        Vector2 last = new Vector2(sprite.Border.Z, sprite.Border.W) / texture;
        AddCells(
            color, reach, [start, start + first / density, end - last / density, end],
            [from, from + first, to - last, to], density, info.fillAmount);
    }

    private static Vector2 SizeOf(in SpriteInfo info) =>
        info.sliceType == SliceType.Slice ? info.size : info.sprite!.Rect.Size / PixelsOf(info.sprite);

    /// <summary>Of the picture for a unit of the design; more in those that are made for sharper screens.</summary>
    private static float PixelsOf(Sprite sprite) => sprite.PixelsPerUnit / USUAL_PIXELS;

    private Vector2 ToPixel(Vector2 place) => Vector2.Round(place * Space.pixelScale) / Space.pixelScale;

    private bool Has(int index)
    {
        if ((uint)index < (uint)mSprites.Count)
            return true;
        LogHelper.Error($"Set sprite fillamount failed. spriteIndex out of range.(sprinteIndex = {index}.)");
        return false;
    }
}
