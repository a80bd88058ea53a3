using Xunit;

namespace Engine.Tests.Animation;

/// <summary>Draws several animated characters and an effect in a scene of the sample game.</summary>
public sealed class CharacterSceneTests : PictureTest
{
    private const int ENTITY_LAYER = 11;

    private readonly Content mContent = new();

    protected override HostOptions Options => new() { Window = true, Width = 1136, Height = 640, Title = "meadow" };

    [WindowFact]
    public void Ten_characters_with_different_clips_look_as_stored()
    {
        Layers.Define(9, "GroundNormal");
        Layers.Define(ENTITY_LAYER, "Entity");
        Layers.Define(12, "Reflection");
        mContent.Read<SceneFile>("Scene/valley.scene").OpenScene();
        Transform camera = Camera.Main!.Transform;
        camera.Position = new(2.2f, 2.3f, 11);
        camera.EulerAngles = new(10, 181, 0);

        // The first character hits the second one.
        AddCharacter("attack", time: 0.3f, x: 3.9f, z: 5.6f, angle: 275);
        AddCharacter("hit", time: 0, x: 1.7f, z: 5.4f, angle: 80);
        AddCharacter("stand", time: 0.2f, x: 6.1f, z: 4.6f, angle: 335);
        AddCharacter("show", time: 0.8f, x: -0.9f, z: 5.0f, angle: 20);
        AddCharacter("collect", time: 0.7f, x: -2.9f, z: 3.9f, angle: 30);
        AddCharacter("run", time: 0.3f, x: 2.9f, z: 1.2f, angle: 15);
        AddCharacter("stun", time: 0.6f, x: 0.6f, z: 2.0f, angle: 20);
        AddCharacter("attack2", time: 0.4f, x: 6.1f, z: 0.8f, angle: 300);
        AddCharacter("die", time: 2, x: 0.5f, z: 6.7f, angle: 75);
        AnimationPlayer fading = AddCharacter("stand", time: 0.4f, x: -1.6f, z: 1.4f, angle: 30);
        Step(2);
        // After three frames, this character is half way between the two clips.
        fading.CrossFade("run_quick", 0.2f);
        PlayHitEffect(new(2.3f, 1.1f, 5.5f));
        Step(3);

        Pictures.Compare("meadow");
    }

    /// <param name="time">The position in the clip, in seconds.</param>
    /// <param name="angle">The direction that the character faces, in degrees.</param>
    private AnimationPlayer AddCharacter(string clip, float time, float x, float z, float angle)
    {
        SceneObject character = mContent.Read<Template>("Prefab/Role/Dancer/dancer.glb").Instantiate();
        character.Transform.Position = new(x, 0, z);
        character.Transform.EulerAngles = new(0, angle, 0);
        var renderers = new List<Renderer>();
        character.GetInChildren(renderers);
        foreach (Renderer renderer in renderers)
            renderer.SceneObject.Layer = ENTITY_LAYER;
        AnimationPlayer player = character.GetComponent<AnimationPlayer>()!;
        player.PlayClip(clip);
        player[clip]!.Time = time;
        return player;
    }

    private void PlayHitEffect(Vector3 position)
    {
        SceneObject effect = mContent.Read<Template>("Prefab/Effect/General/strike.prefab").Instantiate();
        effect.Transform.Position = position;
        var systems = new List<ParticleSystem>();
        effect.GetInChildren(systems);
        foreach (ParticleSystem system in systems)
        {
            // With a fixed seed, the effect looks the same in each test.
            system.Seed = 7;
            system.PlayEffect();
        }
    }
}
