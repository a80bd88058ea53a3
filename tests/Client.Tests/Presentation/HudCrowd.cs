using System.Numerics;
using Engine;

namespace Kestrun.Tests.Presentation;

/// <summary>A hundred names with their bars of life and fifty flying numbers, of which each changes in every frame.</summary>
internal sealed class HudCrowd
{
    private const int BEINGS = 100, NUMBERS = 50;

    private static readonly string[] mNames = ["Mira", "Wren of the Hills"], mAmounts = ["64", "1280"];

    private readonly List<KxTextMesh> mTexts = [];
    private readonly List<KxSpriteMesh> mBars = [];
    private int mFrame;

    /// <summary>All stand before a camera that looks along z.</summary>
    public HudCrowd(HudMgr huds)
    {
        var skin = new Texture(64, 64);
        Sprite track = new(skin, new(0, 0, 32, 16), new(8, 0, 8, 0)), fill = new(skin, new(32, 0, 32, 16), new(8, 0, 8, 0));
        for (int i = 0; i < BEINGS + NUMBERS; i++)
        {
            KxTextMesh text = huds.CreateTextMesh(i < BEINGS ? "name" : "blow", i);
            text.SetFont(Font.Default, i < BEINGS ? 15 : 34, FontStyle.Normal);
            text.SetEffectType(KxHudMesh.HudEffectType.Outline);
            mTexts.Add(text);
            if (i >= BEINGS)
                continue;
            KxSpriteMesh bar = huds.CreateSpriteMesh("bar", i);
            bar.AddSprite(track, KxSpriteMesh.SliceType.Slice, new(60, 8), default, 1);
            bar.AddSprite(fill, KxSpriteMesh.SliceType.Slice, new(60, 8), default, 1);
            mBars.Add(bar);
        }
    }

    public void Change()
    {
        mFrame++;
        for (int i = 0; i < mTexts.Count; i++)
        {
            mTexts[i].SetText((i < BEINGS ? mNames : mAmounts)[mFrame % 2]);
            mTexts[i].SetPixelOffset(new(0, mFrame % 50));
            mTexts[i].SetAnchorPos(PlaceOf(i));
        }
        for (int i = 0; i < mBars.Count; i++)
        {
            mBars[i].SetSpriteFillAmount(1, mFrame % 50 / 50f);
            mBars[i].SetAnchorPos(PlaceOf(i));
        }
    }

    private Vector3 PlaceOf(int index) => new(index % 15 - 7, index / 15 - 4, 20 + mFrame % 10);
}
