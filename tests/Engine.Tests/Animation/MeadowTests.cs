/*
 * Builds a fixed scene from the valley, ten posed dancers and a hit effect, then compares the
 * drawn frame with the picture "meadow". The layers are defined before the scene opens, and the
 * dancers are placed before any frame runs. Clip times, frame counts and the particle seed are all
 * fixed, so that each run draws the same moment.
 */
using Xunit;

namespace Engine.Tests.Animation;

/// <summary>The sample game's first scene with people in it.</summary>
public sealed class MeadowTests : PictureTest
{
    private const int ENTITY = 11;

    private readonly Content mContent = new();

    protected override HostOptions Options => new() { Window = true, Width = 1136, Height = 640, Title = "meadow" };

    [WindowFact]
    public void Ten_dancers_on_the_meadow_and_a_blow_that_lands()
    {
        Layers.Define(9, "GroundNormal");
        Layers.Define(ENTITY, "Entity");
        Layers.Define(12, "Reflection");
        mContent.Read<SceneFile>("Scene/valley.scene").Open();
        Transform eye = Camera.Main!.Transform;
        (eye.Position, eye.EulerAngles) = (new(2.2f, 2.3f, 11), new(10, 181, 0));

        // A blow, and what it does.
        Dance("attack", 0.3f, 3.9f, 5.6f, 275);
        Dance("hit", 0, 1.7f, 5.4f, 80);
        Dance("stand", 0.2f, 6.1f, 4.6f, 335);
        Dance("show", 0.8f, -0.9f, 5.0f, 20);
        Dance("collect", 0.7f, -2.9f, 3.9f, 30);
        Dance("run", 0.3f, 2.9f, 1.2f, 15);
        Dance("stun", 0.6f, 0.6f, 2.0f, 20);
        Dance("attack2", 0.4f, 6.1f, 0.8f, 300);
        Dance("die", 2, 0.5f, 6.7f, 75);
        AnimationPlayer fading = Dance("stand", 0.4f, -1.6f, 1.4f, 30);
        // These frames give the last dancer a pose to fade from. Without one, the new clip would
        // have its full weight at once.
        Step(2);
        // Halfway from standing to a quick run.
        fading.CrossFade("run_quick", 0.2f);
        Strike(new(2.3f, 1.1f, 5.5f));
        // Three frames of 1/30 second make 0.1 of the fade's 0.2 seconds.
        Step(3);
        Pictures.Compare("meadow");
    }

    private AnimationPlayer Dance(string clip, float time, float x, float z, float turn)
    {
        SceneObject dancer = mContent.Read<Template>("Prefab/Role/Dancer/dancer.glb").Instantiate();
        dancer.Transform.Position = new(x, 0, z);
        dancer.Transform.EulerAngles = new(0, turn, 0);
        var parts = new List<Renderer>();
        dancer.GetInChildren(parts);
        // The layer belongs to each renderer's own object, so setting it on the dancer's root
        // would not be enough.
        foreach (Renderer part in parts)
            part.SceneObject.Layer = ENTITY;
        AnimationPlayer player = dancer.GetComponent<AnimationPlayer>()!;
        player.PlayClip(clip);
        // The clip continues from here: "attack", set to 0.3, is about 0.47 seconds in after the
        // five frames.
        player[clip]!.Time = time;
        return player;
    }

    private void Strike(Vector3 place)
    {
        SceneObject strike = mContent.Read<Template>("Prefab/Effect/General/strike.prefab").Instantiate();
        strike.Transform.Position = place;
        var systems = new List<ParticleSystem>();
        strike.GetInChildren(systems);
        foreach (ParticleSystem system in systems)
        {
            // The seed is set before the effect plays, because random particles would change the
            // picture.
            system.Seed = 7;
            system.PlayEffect();
        }
    }
}
