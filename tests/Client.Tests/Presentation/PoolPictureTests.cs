/*
 * Draws the valley scene with a dancer in a small window and compares two pictures of the same
 * running scene: one with the reflection switched on, the other while the scene mask closes over
 * it.
 */
using Engine;
using Kestrun.Com;
using Kestrun.Tests.Components;

namespace Kestrun.Tests.Presentation;

public sealed class PoolPictureTests : PictureTest
{
    protected override HostOptions Options => base.Options with { Window = true, Width = 568, Height = 320 };

    [WindowFact]
    public void The_pool_reflects_sky_waterfall_and_dancer_until_the_mask_closes()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        LoadValley();
        ComponentOwner dancer = ComponentOwner.CreateOwner(Scene, 1, new PlayerModel());
        dancer.Model.UpdateLayer(GlobalConstant.ENTITY_LAYER_VALUE);
        dancer.SetModel(1, new(2.1f, 0, -12.3f));
        Camera camera = Camera.Main!;
        camera.Transform.Position = new(5.5f, 2.6f, -2);
        camera.Transform.LookAt(new(4.5f, -0.3f, -12));

        Scene.SendEvent(MgrEvent.OnEnableReflectionTex, [true]);
        // The picture is taken 20 frames after the event, so that a reflection built up over
        // several frames is complete.
        Step(20);
        Compare("pool");

        // After half a second, the mask is half closed.
        Scene.PlaySceneMaskEffect(fadeInTime: 1, persistTime: 1, fadeOutTime: 1);
        Step(1, 0.5f);
        Compare("closing");
    }
}
