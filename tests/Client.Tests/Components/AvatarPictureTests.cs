/*
 * Renders two characters with worn parts, a mount and a passenger in the valley scene and compares
 * the result with the picture "avatars". The test loads the scene, places both characters through
 * AddCharacter, changes their parts and waits for loading to end. Only then does it start the
 * motions, aim the camera and advance a fixed number of steps, so that the poses are repeatable.
 */
using System.Numerics;
using Engine;
using Kestrun.Com;

namespace Kestrun.Tests.Components;

public sealed class AvatarPictureTests : PictureTest
{
    private const int DANCER = 1;
    private const int ARCHER = 2;
    private const int PONY = 51;
    private const int DANCER_AS_PASSENGER = 52;

    protected override HostOptions Options => base.Options with { Window = true, Width = 640, Height = 360 };

    /// <summary>A dancer has another head and another spear. An archer rides, with a second dancer as passenger.</summary>
    [WindowFact]
    public void Characters_show_worn_parts_and_passengers()
    {
        OpenBundles("resources_prefab*", "resources_shader*", "scene_valley");
        LoadValley();
        ComponentOwner dancer = AddCharacter(1, DANCER, new(0.9f, 0, 20), direction: 15);
        ComponentOwner archer = AddCharacter(2, ARCHER, new(2.9f, 0, 19.6f), direction: -40);
        var dancerModel = (PlayerModel)dancer.Model;
        dancerModel.ChangePart(Part.HEAD, "Prefab/Role/Dancer/head_traveller.glb");
        dancerModel.ChangePart(Part.R_WEAPON, "Prefab/Role/Dancer/weapon_crescent.glb");
        archer.Ride(PONY, "archer_pony.glb");
        ((PlayerModel)archer.Model).MoreRideMount(DANCER_AS_PASSENGER, index: 0);
        // Loading takes a varying number of frames. Motions started before this point would be at
        // a different phase in each run.
        Until(() => archer.Animation.IsHaveMotion("mount_run") && archer.Animation.IsHaveMotion("ride_run") &&
            CommonHelper.FindChild(archer.Model.transform, "passenger_dancer") != null);

        dancer.PlayMotion("run");
        archer.Animation.AppendMixMotion("mount_run");
        archer.PlayMotion("ride_run");
        // The passenger's motion has been running since her model was loaded. Start it again, too.
        CommonHelper.FindChild(archer.Model.transform, "passenger_dancer")!.GetChild(0).GetComponent<AnimationPlayer>()!
            ["ride_behind"]!.Time = 0;
        // With the positions above, x is (0.9 + 2.9) / 2 = 1.9 and z is (20 + 19.6) / 2 = 19.8.
        // The added unit raises the target from the ground, and the camera stands 4.6 further
        // along z.
        Vector3 middle = (dancer.Model.position + archer.Model.position) / 2 + Vector3.UnitY;
        Camera.Main!.Transform.Position = middle + new Vector3(0.3f, 0.6f, 4.6f);
        Camera.Main.Transform.LookAt(middle);
        // The number of steps determines the phase of all motions, so changing it changes the
        // picture.
        Step(20);

        Compare("avatars");
    }

    /// <param name="direction">The direction in degrees.</param>
    private ComponentOwner AddCharacter(long id, int model, Vector3 position, float direction)
    {
        ComponentOwner character = ComponentOwner.CreateOwner(Scene, id, new PlayerModel());
        character.Model.SetShadow(ShadowType.Image);
        character.Model.UpdateLayer(Layers.IndexOf("Entity"));
        // The height given by the caller is replaced by that of the ground, so the scene must be
        // loaded first.
        character.SetModel(model, CommonHelper.GetGroundPosition(position, 20));
        character.Model.SetRotation(Angles.ToRotation(new(0, direction, 0)), isAnim: false, rotateSpeed: 0);
        return character;
    }
}
