using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Effect;
using Kestrun.Game;
using Kestrun.Tests.Components;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Presentation;

/// <summary>The effects on an entity. The entity here is a Mossram, a monster of the sample game.</summary>
public sealed class EffectTests : StageTest
{
    private const string HIT = "Prefab/Effect/General/strike.prefab";
    private const string BLESSING = "Prefab/Effect/General/blessing.prefab";
    /// <summary>This effect has five parts, and most of them start later than the effect.</summary>
    private const string FURROW = "Prefab/Effect/General/furrow.prefab";
    private const string KITE = "Prefab/Effect/General/back_kite.prefab";
    private const string MOSSRAM = "Prefab/Role/monster/Mossram/mossram.prefab";
    private const string CAIRN = "Prefab/Role/boss/Cairn/cairn.prefab";

    private readonly KxListener mListener = new();
    private readonly KxEffect mEffects;
    private readonly KxModel mModel;

    public EffectTests()
    {
        OpenBundles("resources_prefab*", "resources_shader*");
        mModel = CreateComponent(new KxModel(), mListener);
        mEffects = CreateComponent(new KxEffect(), mListener);
        mListener.AddEvent(ComEvent.MODEL_CHANGE_EVENT, args => mEffects.UpdateComponent((SceneObject)args[0]!));
        mModel.ChangeModelByPath(MOSSRAM);
        mModel.SetVisible(true);
    }

    private static int VisibleEffectCount => GlobalContext.performManager.effectCount;

    private BaseEffect AddEffect(EffectConfig row, string path = HIT, bool isLoadWait = false) =>
        mEffects.AddEffect(path, row, useCache: true, isLoadWait, isHeroEffect: false)!;

    private void RunFrames(int frames)
    {
        for (int i = 0; i < frames; i++)
        {
            mEffects.Loop();
            Step();
        }
    }

    private static SceneObject GetObject(BaseEffect effect) => effect.transform!.SceneObject;

    private static List<ParticleSystem> GetParticleSystems(SceneObject effectObject)
    {
        var systems = new List<ParticleSystem>();
        effectObject.GetInChildren(systems, inactive: true);
        return systems;
    }

    private static void AssertParticlesEnabled(BaseEffect effect, bool areEnabled) =>
        Assert.All(GetParticleSystems(GetObject(effect)), system => Assert.Equal(areEnabled, system.Enabled));

    [Fact]
    public void An_effect_plays_for_its_duration_and_then_calls_its_handler()
    {
        int countBefore = VisibleEffectCount;
        bool hasEnded = false;
        // The effect takes 9 frames of 1/30 second.
        BaseEffect effect = AddEffect(new() { effectId = 1, duration = 0.3f });
        effect.SetPlayEndCall(() => hasEnded = true);

        RunFrames(3);
        Assert.True(effect.IsPlaying());
        Assert.Contains(GetParticleSystems(GetObject(effect)), system => system.ParticleCount > 0);
        Assert.Equal(countBefore + 1, VisibleEffectCount);

        RunFrames(7);
        Assert.True(effect.IsDestory());
        Assert.True(hasEnded);
        Assert.Equal(countBefore, VisibleEffectCount);
    }

    [Fact]
    public void An_effect_that_has_ended_in_this_frame_can_be_played_again()
    {
        // The effect takes 9 frames of 1/30 second.
        BaseEffect effect = AddEffect(new() { effectId = 1, duration = 0.3f });
        RunFrames(10);
        Assert.True(effect.IsDestory());

        Assert.Same(effect, AddEffect(new() { effectId = 1, duration = 0.3f }));

        Assert.True(effect.IsPlaying());
    }

    [Fact]
    public void The_ids_of_effects_begin_above_the_largest_int() =>
        Assert.Equal(int.MaxValue + 1L, AddEffect(new() { effectId = 1 }).id);

    [Fact]
    public void The_object_of_a_removed_effect_is_reused()
    {
        SceneObject effectObject = GetObject(AddEffect(new() { effectId = 1 }));

        mEffects.RemoveAll();
        Assert.False(effectObject.ActiveSelf);

        Assert.Equal(effectObject, GetObject(AddEffect(new() { effectId = 1 })));
    }

    /// <summary>
    /// The effect is played again after all its parts have started, or while some are still delayed. It was removed
    /// before, or it is still playing.
    /// </summary>
    [Theory]
    [InlineData(5, true)]
    [InlineData(5, false)]
    [InlineData(30, false)]
    public void Delayed_parts_start_in_the_same_order_each_time_that_their_effect_plays(int frames, bool isRemoved)
    {
        List<string> expected = PlayAndListActiveParts();
        mEffects.RemoveAll();

        AddEffect(new() { effectId = 1 }, FURROW);
        RunFrames(frames);
        if (isRemoved)
            mEffects.RemoveAll();

        Assert.Equal(expected, PlayAndListActiveParts());

        // Returns the indexes of the active parts in each frame.
        List<string> PlayAndListActiveParts()
        {
            List<ParticleSystem> parts = GetParticleSystems(GetObject(AddEffect(new() { effectId = 1 }, FURROW)));
            List<string> activeParts = [];
            for (int frame = 0; frame < 12; frame++)
            {
                RunFrames(1);
                IEnumerable<int> active = Enumerable.Range(0, parts.Count).Where(i => parts[i].SceneObject.ActiveInHierarchy);
                activeParts.Add(string.Join(' ', active));
            }
            return activeParts;
        }
    }

    [Fact]
    public void Delayed_parts_have_a_reduced_number_of_particles_too()
    {
        // In the template, all parts have the same number.
        int fullNumber = Assert.Single(GetMaxParticles(ResourceHelper.LoadGoInstance(FURROW)!).Distinct());
        GlobalContext.performManager.SetQuality(PerformManager.LOW);

        BaseEffect furrow = AddEffect(new() { effectId = 1 }, FURROW);

        Assert.All(GetMaxParticles(GetObject(furrow)), number => Assert.True(number < fullNumber));

        static IEnumerable<int> GetMaxParticles(SceneObject effectObject) =>
            GetParticleSystems(effectObject).Select(part => part.MaxParticles);
    }

    [Fact]
    public void The_delay_of_a_part_is_paused_together_with_its_effect()
    {
        BaseEffect furrow = AddEffect(new() { effectId = 1 }, FURROW);
        List<ParticleSystem> parts = GetParticleSystems(GetObject(furrow));
        // Two parts have started, and three are still delayed.
        RunFrames(3);
        int activeParts = CountActiveParts();

        furrow.Pause();
        RunFrames(20);
        Assert.Equal(activeParts, CountActiveParts());

        // All parts have started after 11 frames without the pause.
        furrow.Continue();
        RunFrames(8);
        Assert.Equal(parts.Count, CountActiveParts());

        int CountActiveParts() => parts.Count(part => part.SceneObject.ActiveInHierarchy);
    }

    public enum Restart { AfterRemoval, AfterStop, WhilePlaying }

    [Theory]
    [InlineData(Restart.AfterRemoval)]
    [InlineData(Restart.AfterStop)]
    [InlineData(Restart.WhilePlaying)]
    public void An_effect_with_a_part_that_destroys_itself_gets_a_new_object_when_it_plays_again(Restart restart)
    {
        SceneObject effectObject = PreparePooledObject(destroysWholeObject: false);
        BaseEffect effect = AddEffect(new() { effectId = 1 });
        Assert.Equal(effectObject, GetObject(effect));
        // The part destroys itself after 3 frames.
        RunFrames(5);
        Assert.True(effectObject.GetInChildren<SfxDestroy>(inactive: true) == null);

        // RemoveById only stops the effect, and the next frame would remove it. RemoveAll removes it at once.
        if (restart == Restart.AfterRemoval)
            mEffects.RemoveAll();
        else if (restart == Restart.AfterStop)
            mEffects.RemoveById(effect.id);

        Assert.NotEqual(effectObject, GetObject(AddEffect(new() { effectId = 1 })));
    }

    /// <param name="isLoadWait">True if the effect may wait until its template is loaded.</param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_effect_ends_when_its_object_destroys_itself(bool isLoadWait)
    {
        PreparePooledObject(destroysWholeObject: true);
        BaseEffect effect = AddEffect(new() { effectId = 1 }, isLoadWait: isLoadWait);

        RunFrames(2);
        Assert.True(effect.IsPlaying());

        RunFrames(30);
        Assert.True(effect.IsDestory());
    }

    /// <summary>
    /// Puts an object into the pool that destroys itself, or a part of itself, after 0.1 seconds. The next effect uses
    /// this object.
    /// </summary>
    private static SceneObject PreparePooledObject(bool destroysWholeObject)
    {
        SceneObject effectObject = ResourceHelper.LoadGoInstance(HIT)!;
        SceneObject destroyed = effectObject;
        if (!destroysWholeObject)
        {
            destroyed = new SceneObject("part");
            destroyed.Transform.SetParent(effectObject.Transform);
        }
        destroyed.AddComponent<SfxDestroy>().destoryTime = 0.1f;
        ResourceHelper.DestoryGOEntity(HIT, effectObject);
        return effectObject;
    }

    /// <summary>Only a limited number of effects can be visible, so a wrong count would hide other effects.</summary>
    [Fact]
    public void An_effect_whose_object_was_destroyed_by_other_code_no_longer_counts_as_visible()
    {
        int countBefore = VisibleEffectCount;
        BaseEffect effect = AddEffect(new() { effectId = 1, duration = 0.1f });

        EngineObject.DestroyNow(GetObject(effect));
        RunFrames(5);

        Assert.Equal(countBefore, VisibleEffectCount);
    }

    [Fact]
    public void An_effect_on_a_bone_moves_to_the_same_bone_of_a_new_model()
    {
        Vector3 offset = new(0, 1, 0);
        Transform head = mModel.GetBone(EffectLocType.Head)!;
        BaseEffect aura = AddEffect(new() { effectId = 2, bindRoleType = EffectBindRoleType.All });
        aura.SetInitialParent(head);
        aura.SetIntialTransform(offset, Quaternion.Identity);
        Assert.Equal(head.TransformPoint(offset), aura.position);

        SceneObject oldModel = mModel.modelObject!;
        mModel.ChangeModelByPath(CAIRN);
        mModel.SetVisible(true);

        Assert.Equal(mModel.GetBone(EffectLocType.Head), aura.transform!.Parent);
        Assert.Equal(offset, aura.transform.LocalPosition);
        Assert.Empty(GetParticleSystems(oldModel));
        AssertParticlesEnabled(aura, areEnabled: true);
    }

    [Fact]
    public void Effects_that_are_parts_of_the_clothes_become_transparent_together_with_their_owner()
    {
        // The opacity of an owner that fades.
        const float HALF_OPAQUE = 0.5f;
        BaseEffect existing = AddKite(1);
        mEffects.SetMaterialEffect(KxMaterial.EffectType.Fade, [true]);
        BaseEffect added = AddKite(2);
        Assert.Equal(HALF_OPAQUE, GetTransparency(existing));
        Assert.Equal(HALF_OPAQUE, GetTransparency(added));

        // The colour after a hit is temporary and doesn't replace the fading, so an effect that is added now fades too.
        mEffects.SetMaterialEffect(KxMaterial.EffectType.BehitColor, [Color.White, 0.1f]);
        Assert.Equal(HALF_OPAQUE, GetTransparency(AddKite(3)));

        mEffects.SetMaterialEffect(KxMaterial.EffectType.Default, []);
        Assert.Equal(1, GetTransparency(existing));
        Assert.Equal(1, GetTransparency(added));
        Assert.Equal(1, GetTransparency(AddKite(4)));

        BaseEffect AddKite(int id) => AddEffect(new() { effectId = id, isPartEffect = true }, KITE);

        static float GetTransparency(BaseEffect effect)
        {
            SceneObject kite = effect.transform!.Find("kite")!.SceneObject;
            Material material = kite.GetComponent<Renderer>()!.SharedMaterial!;
            return material.Has("_Transparency") ? material.GetFloat("_Transparency") : 1;
        }
    }

    [Fact]
    public void A_ground_effect_lies_on_the_ground_below_its_position()
    {
        Ground.Create(20);
        BaseEffect ring = AddEffect(new() { effectId = 4, isStickFloor = true });

        ring.SetInitialParent(GlobalContext.effectParent.Transform);
        ring.SetIntialTransform(new(2, 3, 4), Quaternion.Identity);

        Assert.True(Vector3.Distance(new(2, 0, 4), ring.position) < 0.01f);
    }

    [Fact]
    public void An_effect_that_is_bound_by_position_doesnt_turn_with_its_owner()
    {
        BaseEffect ring = AddEffect(new() { effectId = 3, bindRoleType = EffectBindRoleType.Pos });
        ring.SetInitialParent(mModel.transform);
        ring.SetPosTranform(mModel.GetBone(EffectLocType.Head));
        ring.SetRotTranform(GlobalContext.effectParent.Transform);
        ring.SetOffsetPos(new(0, 0, 1));

        mModel.SetPosition(new(5, 0, 5), isWorld: true);
        mModel.SetRotation(Angles.ToRotation(new(0, 90, 0)), isAnim: false, rotateSpeed: 0);
        RunFrames(1);

        // The offset is relative to the owner, which looks along x now.
        Vector3 head = mModel.GetBone(EffectLocType.Head)!.Position;
        Assert.True(Vector3.Distance(head + new Vector3(1, 0, 0), ring.position) < 0.001f);
        Assert.Equal(0, Angles.GetAngle(Quaternion.Identity, ring.rotation));
    }

    [Fact]
    public void An_effect_can_end_with_an_interrupted_or_a_completed_animation()
    {
        // isMovePlay would pause the effect while its owner stands still, but isMotionBreakRemove has priority.
        BaseEffect endsWithInterruption = AddEffect(new() { effectId = 1, isMotionBreakRemove = true, isMovePlay = true });
        BaseEffect endsWithCompletion = AddEffect(new() { effectId = 1, isMotionEndBreak = true });
        Assert.True(endsWithInterruption.IsPlaying());
        Assert.True(endsWithCompletion.IsPlaying());

        mListener.Post(ComEvent.MOTION_BREAK_EVENT, "attack");
        Assert.True(endsWithInterruption.IsDestory());
        Assert.False(endsWithCompletion.IsDestory());

        mListener.Post(ComEvent.MOTION_PLAY_END_EVENT, "attack");
        Assert.True(endsWithCompletion.IsDestory());
    }

    [Fact]
    public void An_effect_can_be_paused_while_its_owner_doesnt_move()
    {
        BaseEffect dust = AddEffect(new() { effectId = 1, isMovePlay = true });
        Assert.False(dust.IsPlaying());

        mEffects.MoveStateChange(true);
        Assert.True(dust.IsPlaying());

        // An effect that is added while the owner moves plays immediately.
        Assert.True(AddEffect(new() { effectId = 3, isMovePlay = true }).IsPlaying());

        mEffects.MoveStateChange(false);
        Assert.False(dust.IsPlaying());
        Assert.False(AddEffect(new() { effectId = 4, isMovePlay = true }).IsPlaying());
    }

    [Fact]
    public void Effects_are_hidden_together_with_their_owners_model()
    {
        BaseEffect playing = AddEffect(new() { effectId = 1 });
        // This effect only plays while its owner moves. The owner begins to move and stops again, which pauses the
        // effect.
        BaseEffect paused = AddEffect(new() { effectId = 2, isMovePlay = true });
        mEffects.MoveStateChange(true);
        mEffects.MoveStateChange(false);

        mListener.Post(ComEvent.MODEL_VISIBLE_EVENT, 0);
        AssertParticlesEnabled(playing, areEnabled: false);

        // A paused effect stays hidden until it continues.
        mListener.Post(ComEvent.MODEL_VISIBLE_EVENT, 1);
        AssertParticlesEnabled(playing, areEnabled: true);
        AssertParticlesEnabled(paused, areEnabled: false);
    }

    /// <summary>There are two independent reasons: the owner's model is hidden, or the effects themselves.</summary>
    [Theory]
    [InlineData(true, false)]
    [InlineData(false, true)]
    [InlineData(true, true)]
    public void An_effect_that_is_added_while_it_is_hidden_appears_later_unless_its_duration_is_over(
        bool isModelHidden, bool areEffectsHidden)
    {
        mModel.SetVisible(!isModelHidden);
        mEffects.inHide = areEffectsHidden;
        int countBefore = VisibleEffectCount;
        // One effect ends after 6 frames of 1/30 second. The other two don't end. One of these may wait until its
        // template is loaded, and one plays only while its owner moves.
        BaseEffect shortEffect = AddEffect(new() { effectId = 1, duration = 0.2f });
        BaseEffect waitingEffect = AddEffect(new() { effectId = 2 }, BLESSING, isLoadWait: true);
        BaseEffect moveEffect = AddEffect(new() { effectId = 3, isMovePlay = true });
        mEffects.MoveStateChange(true);

        RunFrames(8);
        Assert.True(shortEffect.IsDestory());
        Assert.Equal(countBefore, VisibleEffectCount);

        // Remove the first reason. The effects are visible only if there was no second one.
        mModel.SetVisible(true);
        bool isVisible = waitingEffect.transform != null && GetParticleSystems(GetObject(waitingEffect))[0].Enabled;
        Assert.Equal(!areEffectsHidden, isVisible);

        // Remove the second reason. Both remaining effects are visible.
        mEffects.inHide = false;
        Assert.Equal(countBefore + 2, VisibleEffectCount);
        RunFrames(8);
        AssertHasVisibleParticles(waitingEffect);
        AssertHasVisibleParticles(moveEffect);

        static void AssertHasVisibleParticles(BaseEffect effect) => Assert.Contains(
            GetParticleSystems(GetObject(effect)), system => system.Enabled && system.ParticleCount > 0);
    }

    /// <summary>For example, two buffs can have the same effect.</summary>
    [Fact]
    public void The_same_effect_can_play_for_two_tags_and_end_for_one_of_them()
    {
        const int TAG = 101;
        const int OTHER_TAG = 102;
        BaseEffect effect = AddBlessing(TAG);
        BaseEffect other = AddBlessing(OTHER_TAG);

        mEffects.RemoveByTagID(TAG);

        Assert.True(effect.IsDestory());
        Assert.False(other.IsDestory());
        // An effect that is already playing for this tag isn't created again.
        Assert.Same(other, AddBlessing(OTHER_TAG));

        BaseEffect AddBlessing(int tag) => mEffects.AddEffect(
            BLESSING, new() { effectId = 6 }, useCache: true, isLoadWait: false, isHeroEffect: false, tag)!;
    }

    [Fact]
    public void Updating_effects_allocates_nothing()
    {
        BaseEffect ring =
            AddEffect(new() { effectId = 3, bindRoleType = EffectBindRoleType.Pos, isBillboard = true }, BLESSING);
        ring.SetInitialParent(mModel.transform);
        ring.SetPosTranform(mModel.transform);

        Allocations.AssertNone(() =>
        {
            mModel.SetPosition(mModel.position + Vector3.UnitX, isWorld: true);
            mEffects.Loop();
        });
    }

    [Fact]
    public void If_its_template_is_missing_an_effect_ends_at_once_or_waits_for_the_template()
    {
        const string MISSING = "Prefab/Effect/General/nowhere.prefab";
        ExpectErrors("nowhere");

        BaseEffect effect = AddEffect(new() { effectId = 4 }, MISSING);
        Assert.True(effect.IsDestory());

        BaseEffect waiting = AddEffect(new() { effectId = 5, duration = 1 }, MISSING, isLoadWait: true);
        Assert.True(waiting.IsPlaying());

        // The duration also counts while the effect waits, even if it is inactive. It takes 30 frames of 1/30 second.
        waiting.SetActive(false);
        RunFrames(40);
        Assert.True(waiting.IsDestory());
    }

    /// <param name="duration">The length of the effect's longest animation or particle system, in seconds.</param>
    [Theory]
    [InlineData(HIT, 0.5f)]
    [InlineData("Prefab/Effect/General/stunned.prefab", 1.6f)]
    [InlineData(FURROW, 0.5f)]
    public void EditorEffect_shows_any_moment_of_an_effect_as_it_looks_when_the_effect_plays(string path, float duration)
    {
        SceneObject playing = ResourceHelper.LoadGoInstance(path)!;
        SceneObject stopped = ResourceHelper.LoadGoInstance(path)!;
        EditorEffect editor = stopped.AddComponent<EditorEffect>();
        Step();

        // The effect doesn't play by itself.
        string start = Describe(stopped);
        Step(6);
        Assert.Equal(start, Describe(stopped));

        // After 7 frames, both look alike.
        editor.Sample(7 / 30f);
        Assert.Equal(Describe(playing), Describe(stopped));
        Assert.NotEqual(start, Describe(stopped));

        Assert.Equal(duration, editor.GetDuration(), 2);
    }

    /// <summary>Lists which particle systems have particles, and the directions of all active parts.</summary>
    private static string Describe(SceneObject effectObject)
    {
        var nodes = new List<Transform>();
        effectObject.GetInChildren(nodes);
        return string.Join(' ', GetParticleSystems(effectObject).Select(system => system.ParticleCount > 0)) +
            string.Join(' ', nodes.Select(node => $"{node.Forward:F3}"));
    }
}
