/*
 * Draws HUD meshes in a real window and checks the outcome in two ways. One test compares a
 * rendered valley containing sample names and numbers with the picture "huds"; the other fills an
 * otherwise empty scene with a HudCrowd and limits the additional draw calls. Both call
 * DoChangeAfter before they create meshes through Huds.
 */
using System.Numerics;
using Engine;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

public sealed class HudPictureTests : PictureTest
{
    protected override HostOptions Options => base.Options with { Window = true, Width = 852, Height = 480 };

    private HudMgr Huds => (HudMgr)Scene.hudMgr!;

    [WindowFact]
    public void Names_and_numbers_are_readable_over_any_background()
    {
        OpenBundles("resources_shader*", "resources_fonts*", "resources_ui*", "scene_valley");
        LoadValley();
        Scene.DoChangeAfter();
        Camera camera = Camera.Main!;
        camera.Transform.Position = new(1.1f, 4.7f, 26);
        camera.Transform.LookAt(new(1.1f, 2.7f, 15));

        for (int i = 0; i < 5; i++)
        {
            // The pairs recede from the camera at z = 26: i = 0 gives (-4, 1.5, 16) and i = 4
            // gives (6, 4.7, 4).
            Vector3 position = new(-4 + i * 2.5f, 1.5f + i * 0.8f, 16 - i * 3);
            ShowName(position);
            ShowNumber(position + new Vector3(0, 1, 0));
        }
        Step(3);

        Compare("huds");
    }

    [WindowFact]
    public void Many_names_bars_and_numbers_are_drawn_in_a_few_calls()
    {
        OpenBundles("resources_shader*");
        new SceneObject("camera", typeof(Camera)).Tag = "MainCamera";
        Scene.DoChangeAfter();
        Step(2);
        // Measured before the crowd exists, so that the difference below counts only what the
        // crowd adds.
        int callsWithoutCrowd = Graphics.DrawCalls;

        var crowd = new HudCrowd(Huds);
        for (int i = 0; i < 3; i++)
        {
            crowd.Change();
            Step();
            // The crowd has 250 meshes, so one call per mesh would fail. The lower limit also
            // fails if nothing is drawn.
            Assert.InRange(Graphics.DrawCalls - callsWithoutCrowd, 2, 6);
        }
    }

    private void ShowName(Vector3 position)
    {
        KxTextMesh mesh = ShowText(position, "Wren");
        mesh.SetFont(ResourceHelper.LoadResource<Font>("Fonts/WRYH.ttf"), 15, FontStyle.Bold);
        mesh.SetColor(ParseColor("#BFE0FF"));
        mesh.SetOutline(ParseColor("#1E2A3A"), size: 1.3f);
    }

    private void ShowNumber(Vector3 position)
    {
        KxTextMesh mesh = ShowText(position, "64");
        mesh.SetFont(ResourceHelper.LoadResource<Font>("Fonts/AveriaSerif-Bold.ttf"), 34, FontStyle.Normal);
        mesh.SetColor(ParseColor("#FFF0D0"));
        mesh.SetOutline(ParseColor("#5A2A26"), size: 3);
    }

    private KxTextMesh ShowText(Vector3 position, string text)
    {
        // The text doubles as the mesh's name, and all samples share the ID 1.
        KxTextMesh mesh = Huds.CreateTextMesh(text, 1);
        mesh.SetText(text);
        mesh.SetEffectType(KxHudMesh.HudEffectType.Outline);
        mesh.SetAnchorPos(position);
        return mesh;
    }

    /// <summary>
    /// Text that can't be parsed gives the default colour instead of an exception.
    /// </summary>
    private static Color ParseColor(string text) => Color.TryParse(text, out Color color) ? color : default;
}
