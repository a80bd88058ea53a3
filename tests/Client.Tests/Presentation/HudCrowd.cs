using System.Numerics;
using Engine;

namespace Kestrun.Tests.Presentation;

/// <summary>
/// A hundred names with health bars, and fifty flying numbers. All of them can be changed in every frame.
/// </summary>
internal sealed class HudCrowd
{
    private const int ENTITIES = 100;
    private const int NUMBERS = 50;

    private static readonly string[] mNames = ["Mira", "Wren of the Hills"];
    private static readonly string[] mAmounts = ["64", "1280"];

    /// <summary>The names, followed by the numbers.</summary>
    private readonly List<KxTextMesh> mTexts = [];
    private readonly List<KxSpriteMesh> mBars = [];
    private int mFrame;

    /// <summary>Creates all meshes in front of a camera that looks along z.</summary>
    public HudCrowd(HudMgr huds)
    {
        var texture = new Texture(64, 64);
        Sprite background = new(texture, new(0, 0, 32, 16), new(8, 0, 8, 0));
        Sprite filling = new(texture, new(32, 0, 32, 16), new(8, 0, 8, 0));
        for (int i = 0; i < ENTITIES; i++)
        {
            AddText(huds, "name", i, fontSize: 15);
            KxSpriteMesh bar = huds.CreateSpriteMesh("bar", i);
            bar.AddSprite(background, KxSpriteMesh.SliceType.Slice, new(60, 8), default, 1);
            bar.AddSprite(filling, KxSpriteMesh.SliceType.Slice, new(60, 8), default, 1);
            mBars.Add(bar);
        }
        for (int i = 0; i < NUMBERS; i++)
            AddText(huds, "blow", ENTITIES + i, fontSize: 34);
    }

    private void AddText(HudMgr huds, string name, int id, int fontSize)
    {
        KxTextMesh text = huds.CreateTextMesh(name, id);
        text.SetFont(Font.Default, fontSize, FontStyle.Normal);
        text.SetEffectType(KxHudMesh.HudEffectType.Outline);
        // New names are invisible until the manager has placed them. This crowd isn't placed, so show them at once.
        text.Opacity = 1;
        mTexts.Add(text);
    }

    /// <summary>Changes the content and position of each mesh.</summary>
    public void Change()
    {
        mFrame++;
        for (int i = 0; i < mTexts.Count; i++)
        {
            string[] values = i < ENTITIES ? mNames : mAmounts;
            mTexts[i].SetText(values[mFrame % 2]);
            mTexts[i].SetPixelOffset(new(0, mFrame % 50));
            mTexts[i].SetAnchorPos(GetPosition(i));
        }
        for (int i = 0; i < mBars.Count; i++)
        {
            mBars[i].SetSpriteFillAmount(1, mFrame % 50 / 50f);
            mBars[i].SetAnchorPos(GetPosition(i));
        }
    }

    private Vector3 GetPosition(int index) => new(index % 15 - 7, index / 15 - 4, 20 + mFrame % 10);
}
