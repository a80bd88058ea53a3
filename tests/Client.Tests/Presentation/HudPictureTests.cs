using System.Numerics;
using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

public sealed class HudPictureTests : PictureTest
{
    private const string SKIN = "UI/Skin/skin.png";

    private static readonly Color mInk = Shade("#1E2A3A");

    protected override HostOptions Options => base.Options with { Window = true, Width = 852, Height = 480 };

    private HudMgr Huds => (HudMgr)Scene.hudMgr!;

    [WindowFact]
    public void Names_bars_and_numbers_are_readable_over_any_ground()
    {
        Open("resources_shader*", "resources_fonts*", "resources_ui*", "scene_valley");
        OpenValley();
        Scene.DoChangeAfter();
        Camera eye = Camera.Main!;
        eye.Transform.Position = new(1.1f, 4.7f, 26);
        eye.Transform.LookAt(new(1.1f, 2.7f, 15));
        for (int i = 0; i < 5; i++)
        {
            Vector3 place = new(-4 + i * 2.5f, 1.5f + i * 0.8f, 16 - i * 3);
            Write(place, "Wren", 15, Shade("#BFE0FF"), mInk, 1.3f);
            Write(place + new Vector3(0, 1, 0), "64", 34, Shade("#FFF0D0"), Shade("#5A2A26"), 3);
        }
        Step(3);
        Compare("huds");
    }

    [WindowFact]
    public void A_full_screen_of_them_is_drawn_in_a_few_calls()
    {
        Open("resources_shader*");
        new SceneObject("eye", typeof(Camera)).Tag = "MainCamera";
        Scene.DoChangeAfter();
        Step(2);
        int before = Graphics.DrawCalls;
        var crowd = new HudCrowd(Huds);
        for (int i = 0; i < 3; i++)
        {
            crowd.Change();
            Step();
            Assert.InRange(Graphics.DrawCalls - before, 2, 6);
        }
    }

    private void Write(Vector3 place, string text, int size, Color color, Color outline, float reach)
    {
        KxTextMesh mesh = Huds.CreateTextMesh(text, 1);
        string font = size > 20 ? "Fonts/AveriaSerif-Bold.ttf" : "Fonts/WRYH.ttf";
        mesh.SetFont(ResourceHelper.LoadResource<Font>(font), size, size > 20 ? FontStyle.Normal : FontStyle.Bold);
        mesh.SetText(text);
        mesh.SetColor(color);
        mesh.SetEffectType(KxHudMesh.HudEffectType.Outline);
        mesh.SetOutline(outline, reach);
        mesh.SetAnchorPos(place);
    }

    private static Color Shade(string text) => Color.TryParse(text, out Color color) ? color : default;
}
