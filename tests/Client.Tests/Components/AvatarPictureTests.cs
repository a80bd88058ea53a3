using System.Numerics;
using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class AvatarPictureTests : PictureTest
{
    private const int DANCER = 1, ARCHER = 2, PONY = 51, DANCER_BEHIND = 52;

    protected override HostOptions Options => base.Options with { Window = true, Width = 640, Height = 360 };

    /// <summary>The dancer has another head and another spear; the archer takes a second dancer along.</summary>
    [WindowFact]
    public void People_wear_what_others_had_and_ride_in_pairs()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        LoadValley();
        ComponentOwner dancer = Enter(1, DANCER, new(0.9f, 0, 20), 15), archer = Enter(2, ARCHER, new(2.9f, 0, 19.6f), -40);
        var walker = (PlayerModel)dancer.Model;
        walker.ChangePart(Part.HEAD, "Prefab/Role/Dancer/head_traveller.glb");
        walker.ChangePart(Part.R_WEAPON, "Prefab/Role/Dancer/weapon_crescent.glb");
        archer.Ride(PONY, "archer_pony.glb");
        ((PlayerModel)archer.Model).MoreRideMount(DANCER_BEHIND, 0);
        Until(() => archer.Animation.IsHaveMotion("mount_run") && archer.Animation.IsHaveMotion("ride_run") &&
            CommonHelper.FindChild(archer.Model.transform, "passenger_dancer") != null);

        dancer.PlayMotion("run");
        archer.Animation.AppendMixMotion("mount_run");
        archer.PlayMotion("ride_run");
        Vector3 middle = (dancer.Model.position + archer.Model.position) / 2 + Vector3.UnitY;
        Camera.Main!.Transform.Position = middle + new Vector3(0.3f, 0.6f, 4.6f);
        Camera.Main.Transform.LookAt(middle);
        // The passenger began when she came.
        CommonHelper.FindChild(archer.Model.transform, "passenger_dancer")!.GetChild(0).GetComponent<AnimationPlayer>()!
            ["ride_behind"]!.Time = 0;
        Step(20);
        Compare("avatars");
    }

    private ComponentOwner Enter(long id, int model, Vector3 place, float turn)
    {
        ComponentOwner being = ComponentOwner.CreateOwner(Scene, id, new PlayerModel());
        being.Model.SetShadow(ShadowType.Image);
        being.Model.UpdateLayer(Layers.IndexOf("Entity"));
        being.SetModel(model, CommonHelper.GetGroundPosition(place, 20));
        being.Model.SetRotation(Angles.ToRotation(new(0, turn, 0)), false, 0);
        return being;
    }
}
