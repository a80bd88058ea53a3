/*
 * Draws a panel of developer tools over a 3D scene, checks that a frame of it allocates nothing,
 * and compares the picture. The panel is built anew in each call of OnGui. It ignores what its
 * controls return, so the click changes neither its toggles nor its page.
 */
using Engine.Tests.Graphics;
using Xunit;

namespace Engine.Tests.UI;

public sealed class GuiPictureTests : PictureTest
{
    [WindowFact]
    public void Developer_tools_are_drawn_over_the_scene_without_allocating()
    {
        Valley.Build();
        new SceneObject("tools").AddComponent<Tools>();
        Gui.Font = new Content().Read<Font>("Fonts/WRYH.ttf");
        // Click in the gap between two buttons, so that neither of them looks pressed.
        Input.Simulate.Mouse(new(240, 262));
        Input.Simulate.Button(0, down: true);
        Input.Simulate.Button(0, down: false);
        // These frames process the click and let work that is only done at the start happen before
        // the frame whose allocations are measured.
        Step(3);

        Allocations.AssertNone(() => Host.Step());
        Pictures.Compare("tools");
    }

    private sealed class Tools : Behaviour
    {
        /// <summary>
        /// The arrays are created once, because creating them in OnGui would allocate in the
        /// measured frame.
        /// </summary>
        private static readonly string[] mPages = ["场景", "角色", "特效", "UI"];
        private static readonly string[] mShaders = ["Scene/Lightmap", "Scene/LightmapBump", "Scene/LightmapRain"];

        protected internal override void OnGui()
        {
            using (Gui.Group(new(10, 10, 620, 340)))
            {
                using (Gui.Row(280))
                {
                    Gui.Toggle(true, "显示调试UI");
                    Gui.Toolbar(1, mPages);
                }
                Gui.Toggle(false, "显示角色");
                using (Gui.Row(280))
                {
                    Gui.Button("创建测试角色");
                    Gui.TextField("100");
                }
                using (Gui.Row(360))
                {
                    using (Gui.Column(156))
                        Gui.Label("场景shader(Lightmap)");
                    using (Gui.Column(200))
                    {
                        Gui.Button("----", 15);
                        foreach (string shader in mShaders)
                            Gui.Button(shader, 15);
                    }
                }
                Gui.Label(new(500, 0, 120, 20), "fps:30");
                // The group has a height of 10, which is less than that of the button, so it cuts
                // off the button's lower part.
                using (Gui.Group(new(0, 300, 100, 10)))
                    Gui.Button("cut off at half its height");
            }
        }
    }
}
