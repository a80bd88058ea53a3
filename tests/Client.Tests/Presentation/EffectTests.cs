using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Effect;
using Kestrun.Tests.Components;
using Kestrun.Tests.Util;

namespace Kestrun.Tests.Presentation;

public sealed class EffectTests : StageTest
{
    private const string STRIKE = "Prefab/Effect/General/strike.prefab";
    private const string BLESSING = "Prefab/Effect/General/blessing.prefab";
    private const string FURROW = "Prefab/Effect/General/furrow.prefab";
    private const string KITE = "Prefab/Effect/General/back_kite.prefab";
    private const string RAM = "Prefab/Role/monster/Mossram/mossram.prefab";
    private const string CAIRN = "Prefab/Role/boss/Cairn/cairn.prefab";

    private readonly KxListener mListener = new();
    private readonly KxEffect mEffects;
    private readonly KxModel mRam;

    public EffectTests()
    {
        Open("resources_prefab*", "resources_shader*");
        mRam = Begin(new KxModel(), mListener);
        mEffects = Begin(new KxEffect(), mListener);
        mListener.AddEvent(ComEvent.MODEL_CHANGE_EVENT, args => mEffects.UpdateComponent((SceneObject)args[0]!));
        mRam.ChangeModelByPath(RAM);
        mRam.SetVisible(true);
    }

    [Fact]
    public void An_effect_plays_for_its_time_and_goes_to_the_pool()
    {
        int seen = GlobalContext.performManager.effectCount;
        bool hasEnded = false;
        BaseEffect strike = Add(new() { effectId = 1, duration = 0.3f });
        strike.SetPlayEndCall(() => hasEnded = true);
        SceneObject thing = strike.transform!.SceneObject;
        Pass(3);
        bool isSeen = Particles(thing).Exists(system => system.ParticleCount > 0);
        Assert.Equal((2147483648, true, true), (strike.id, strike.IsPlaying(), isSeen));
        Assert.Equal(seen + 1, GlobalContext.performManager.effectCount);
        Pass(7);
        Assert.Equal((true, true, seen), (strike.IsDestory(), hasEnded, GlobalContext.performManager.effectCount));

        // Until the next step it can begin anew.
        Assert.Same(strike, Add(new() { effectId = 1, duration = 0.3f }));
        Assert.True(strike.IsPlaying());
        mEffects.RemoveAll();
        Assert.False(thing.ActiveSelf);
        Assert.Equal(thing, Add(new() { effectId = 1 }).transform!.SceneObject);
    }

    /// <summary>It may have ended, or play still, with some of them there and others on their way.</summary>
    [Theory]
    [InlineData(5, true)]
    [InlineData(5, false)]
    [InlineData(30, false)]
    public void Late_parts_keep_their_order_whenever_their_effect_begins_anew(int frames, bool hasEnded)
    {
        string usual = Watch();
        mEffects.RemoveAll();
        Add(new() { effectId = 1 }, FURROW);
        Pass(frames);
        if (hasEnded)
            mEffects.RemoveAll();
        Assert.Equal(usual, Watch());

        string Watch()
        {
            SceneObject thing = Add(new() { effectId = 1 }, FURROW).transform!.SceneObject;
            List<string> seen = [];
            for (int i = 0; i < 12; i++)
            {
                Pass(1);
                seen.Add(string.Concat(Particles(thing).Select(system => system.SceneObject.ActiveInHierarchy ? 'o' : '.')));
            }
            return string.Join('\n', seen);
        }
    }

    /// <summary>Two of its parts are there after so many frames, and three on their way.</summary>
    [Fact]
    public void Late_parts_have_as_many_particles_as_the_others_and_wait_while_their_effect_rests()
    {
        GlobalContext.performManager.SetQuality(0);
        BaseEffect furrow = Add(new() { effectId = 1 }, FURROW);
        List<ParticleSystem> parts = Particles(furrow.transform!.SceneObject);
        Assert.Single(parts.Select(part => part.MaxParticles).Distinct());
        Pass(3);
        int there = CountThere();
        furrow.Pause();
        Pass(20);
        Assert.Equal(there, CountThere());
        furrow.Continue();
        Pass(8);
        Assert.Equal(parts.Count, CountThere());

        int CountThere() => parts.Count(part => part.SceneObject.ActiveInHierarchy);
    }

    /// <summary>Whichever way the effect begins anew: out of the pool, after its end, or while it still plays.</summary>
    [Theory]
    [InlineData("pool")]
    [InlineData("end")]
    [InlineData("")]
    public void A_part_that_ends_by_itself_is_there_each_time(string pause)
    {
        SceneObject thing = Prepare(isWhole: false);
        Assert.Equal(thing, Add(new() { effectId = 1 }).transform!.SceneObject);
        Pass(5);
        Assert.True(thing.GetInChildren<SfxDestroy>(inactive: true) == null);
        if (pause == "pool")
            mEffects.RemoveAll();
        else if (pause == "end")
            mEffects.RemoveById(2147483648);
        Assert.NotEqual(thing, Add(new() { effectId = 1 }).transform!.SceneObject);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void An_effect_that_ends_as_a_whole_has_ended(bool isLoadWait)
    {
        Prepare(isWhole: true);
        BaseEffect effect = Add(new() { effectId = 1 }, isLoadWait: isLoadWait);
        Pass(2);
        Assert.True(effect.IsPlaying());
        Pass(30);
        Assert.True(effect.IsDestory());
    }

    /// <summary>The next effect gets an object with such a part, or one that is such a part itself.</summary>
    private static SceneObject Prepare(bool isWhole)
    {
        SceneObject thing = ResourceHelper.LoadGoInstance(STRIKE)!;
        SceneObject part = isWhole ? thing : new SceneObject("spark");
        if (!isWhole)
            part.Transform.SetParent(thing.Transform);
        part.AddComponent<SfxDestroy>().destoryTime = 0.1f;
        ResourceHelper.DestoryGOEntity(STRIKE, thing);
        return thing;
    }

    /// <summary>Many of those would keep all others from being seen.</summary>
    [Fact]
    public void An_effect_whose_object_is_destroyed_is_counted_no_more()
    {
        int seen = GlobalContext.performManager.effectCount;
        BaseEffect strike = Add(new() { effectId = 1, duration = 0.1f });
        EngineObject.DestroyNow(strike.transform!.SceneObject);
        Pass(5);
        Assert.Equal(seen, GlobalContext.performManager.effectCount);
    }

    [Fact]
    public void An_aura_follows_its_bone_and_hangs_on_the_next_model_when_this_one_goes()
    {
        BaseEffect aura = Add(new() { effectId = 2, bindRoleType = EffectBindRoleType.All });
        aura.SetInitialParent(mRam.GetBone(EffectLocType.Head));
        aura.SetIntialTransform(new(0, 1, 0), Quaternion.Identity);
        Transform head = mRam.GetBone(EffectLocType.Head)!;
        Assert.Equal(head.TransformPoint(new(0, 1, 0)), aura.position);

        SceneObject ram = mRam.modelObject!;
        mRam.ChangeModelByPath(CAIRN);
        mRam.SetVisible(true);
        Assert.Equal(mRam.GetBone(EffectLocType.Head), aura.transform!.Parent);
        Assert.Equal(new(0, 1, 0), aura.transform.LocalPosition);
        Assert.Empty(Particles(ram));
        Assert.All(Particles(aura.transform.SceneObject), system => Assert.True(system.Enabled));
    }

    [Fact]
    public void What_somebody_wears_fades_with_him_also_if_he_puts_it_on_later()
    {
        BaseEffect worn = Add(new() { effectId = 1, isPartEffect = true }, KITE);
        mEffects.SetMaterialEffect(KxMaterial.EffectType.Fade, [true]);
        BaseEffect late = Add(new() { effectId = 2, isPartEffect = true }, KITE);
        Assert.Equal([0.5f, 0.5f], new[] { worn, late }.Select(Transparency));
        // A blow doesn't let him be seen for good.
        mEffects.SetMaterialEffect(KxMaterial.EffectType.BehitColor, [Color.White, 0.1f]);
        Assert.Equal(0.5f, Transparency(Add(new() { effectId = 3, isPartEffect = true }, KITE)));
        mEffects.SetMaterialEffect(KxMaterial.EffectType.Default, []);
        Assert.Equal([1, 1, 1], new[] { worn, late, Add(new() { effectId = 4, isPartEffect = true }, KITE) }.Select(Transparency));

        static float Transparency(BaseEffect effect)
        {
            Material shown = effect.transform!.Find("kite")!.SceneObject.GetComponent<Renderer>()!.SharedMaterial!;
            return shown.Has("_Transparency") ? shown.GetFloat("_Transparency") : 1;
        }
    }

    [Fact]
    public void A_ring_lies_on_the_ground_below_the_place_that_it_is_given()
    {
        Ground.Create(20);
        BaseEffect ring = Add(new() { effectId = 4, isStickFloor = true });
        ring.SetInitialParent(GlobalContext.effectParent.Transform);
        ring.SetIntialTransform(new(2, 3, 4), Quaternion.Identity);
        Assert.True(Vector3.Distance(new(2, 0, 4), ring.position) < 0.01f);
    }

    [Fact]
    public void What_follows_only_a_place_doesnt_turn_with_it()
    {
        BaseEffect ring = Add(new() { effectId = 3, bindRoleType = EffectBindRoleType.Pos });
        ring.SetInitialParent(mRam.transform);
        ring.SetPosTranform(mRam.GetBone(EffectLocType.Head));
        ring.SetRotTranform(GlobalContext.effectParent.Transform);
        ring.SetOffsetPos(new(0, 0, 1));
        mRam.SetPosition(new(5, 0, 5), true);
        mRam.SetRotation(Angles.ToRotation(new(0, 90, 0)), false, 0);
        Pass(1);
        Vector3 head = mRam.GetBone(EffectLocType.Head)!.Position;
        Assert.True(Vector3.Distance(head + new Vector3(1, 0, 0), ring.position) < 0.001f);
        Assert.Equal(0, Angles.GetAngle(Quaternion.Identity, ring.rotation));
    }

    [Fact]
    public void Effects_end_with_a_motion_rest_without_a_step_and_hide_with_their_owner()
    {
        BaseEffect cut = Add(new() { effectId = 1, isMotionBreakRemove = true, isMovePlay = true });
        BaseEffect whole = Add(new() { effectId = 1, isMotionEndBreak = true });
        BaseEffect dust = Add(new() { effectId = 1, isMovePlay = true });
        Assert.Equal((true, true, false), (cut.IsPlaying(), whole.IsPlaying(), dust.IsPlaying()));
        mEffects.MoveStateChange(true);
        Assert.True(dust.IsPlaying());
        mEffects.MoveStateChange(false);
        Assert.False(dust.IsPlaying());

        mListener.Post(ComEvent.MOTION_BREAK_EVENT, "attack");
        Assert.Equal((true, false), (cut.IsDestory(), whole.IsDestory()));
        mListener.Post(ComEvent.MODEL_VISIBLE_EVENT, 0);
        Assert.All(Particles(whole.transform!.SceneObject), system => Assert.False(system.Enabled));
        mListener.Post(ComEvent.MODEL_VISIBLE_EVENT, 1);
        Assert.All(Particles(whole.transform.SceneObject), system => Assert.True(system.Enabled));
        Assert.All(Particles(dust.transform!.SceneObject), system => Assert.False(system.Enabled));
        mListener.Post(ComEvent.MOTION_PLAY_END_EVENT, "attack");
        Assert.True(whole.IsDestory());
    }

    /// <summary>Its owner's model may be hidden though he himself isn't, and the other way round.</summary>
    [Theory]
    [InlineData(true, false)]
    [InlineData(false, true)]
    [InlineData(true, true)]
    public void What_begins_while_its_owner_isnt_seen_shows_later_as_far_as_it_still_lasts(bool isModelHidden, bool isHidden)
    {
        mRam.SetVisible(!isModelHidden);
        mEffects.inHide = isHidden;
        int seen = GlobalContext.performManager.effectCount;
        BaseEffect flash = Add(new() { effectId = 1, duration = 0.2f });
        BaseEffect glow = Add(new() { effectId = 2 }, BLESSING, isLoadWait: true);
        BaseEffect dust = Add(new() { effectId = 3, isMovePlay = true });
        mEffects.MoveStateChange(true);
        Pass(8);
        Assert.Equal((true, seen), (flash.IsDestory(), GlobalContext.performManager.effectCount));

        // One of two reasons is not enough.
        mRam.SetVisible(true);
        Assert.Equal(isHidden, glow.transform == null || !Particles(glow.transform.SceneObject)[0].Enabled);
        mEffects.inHide = false;
        Assert.Equal(seen + 2, GlobalContext.performManager.effectCount);
        Pass(8);
        foreach (BaseEffect effect in (BaseEffect[])[glow, dust])
            Assert.Contains(Particles(effect.transform!.SceneObject), system => system.Enabled && system.ParticleCount > 0);
    }

    /// <summary>Two buffs may glow alike.</summary>
    [Fact]
    public void What_two_want_at_once_ends_only_for_whom_it_is_over()
    {
        BaseEffect one = mEffects.AddEffect(BLESSING, new() { effectId = 6 }, true, false, false, 101)!;
        BaseEffect other = mEffects.AddEffect(BLESSING, new() { effectId = 6 }, true, false, false, 102)!;
        mEffects.RemoveByTagID(101);
        Assert.Equal((true, false), (one.IsDestory(), other.IsDestory()));
        Assert.Same(other, mEffects.AddEffect(BLESSING, new() { effectId = 6 }, true, false, false, 102));
    }

    [Fact]
    public void An_ornament_plays_at_once_on_who_is_on_his_way_already()
    {
        mEffects.MoveStateChange(true);
        Assert.True(Add(new() { effectId = 3, isMovePlay = true }).IsPlaying());
        mEffects.MoveStateChange(false);
        Assert.False(Add(new() { effectId = 4, isMovePlay = true }).IsPlaying());
    }

    [Fact]
    public void Effects_that_play_on_leave_nothing_for_the_collector()
    {
        BaseEffect ring = Add(new() { effectId = 3, bindRoleType = EffectBindRoleType.Pos, isBillboard = true }, BLESSING);
        ring.SetInitialParent(mRam.transform);
        ring.SetPosTranform(mRam.transform);
        Allocations.AssertNone(() =>
        {
            mRam.SetPosition(mRam.position + Vector3.UnitX, true);
            mEffects.Loop();
        });
    }

    [Fact]
    public void A_template_that_cant_be_had_ends_its_effect_unless_that_waits()
    {
        ExpectErrors("nowhere");
        BaseEffect lost = Add(new() { effectId = 4 }, "Prefab/Effect/General/nowhere.prefab");
        Assert.True(lost.IsDestory());
        BaseEffect patient = Add(new() { effectId = 5, duration = 1 }, "Prefab/Effect/General/nowhere.prefab", isLoadWait: true);
        Assert.True(patient.IsPlaying());
        patient.SetActive(false);
        Pass(40);
        Assert.True(patient.IsDestory());
    }

    /// <summary>As those who make it look at it: still, at any moment, as it is when it plays.</summary>
    [Theory]
    [InlineData(STRIKE, 0.5f)]
    [InlineData("Prefab/Effect/General/stunned.prefab", 1.6f)]
    // Most of it comes later than the rest, and some of it later than this.
    [InlineData(FURROW, 0.5f)]
    public void An_effect_in_the_workshop_shows_the_moment_that_is_asked_for(string path, float duration)
    {
        SceneObject playing = ResourceHelper.LoadGoInstance(path)!, held = ResourceHelper.LoadGoInstance(path)!;
        EditorEffect workshop = held.AddComponent<EditorEffect>();
        Step();
        string start = Describe(held);
        Step(6);
        Assert.Equal(start, Describe(held));
        workshop.Sample(7 / 30f);
        Assert.Equal(Describe(playing), Describe(held));
        Assert.NotEqual(start, Describe(held));
        Assert.Equal(duration, workshop.GetDuration(), 2);
    }

    /// <summary>Which of its systems show particles, and how its parts are turned.</summary>
    private static string Describe(SceneObject thing)
    {
        var nodes = new List<Transform>();
        thing.GetInChildren(nodes);
        return string.Join(' ', Particles(thing).Select(system => system.ParticleCount > 0)) +
            string.Join(' ', nodes.Select(node => $"{node.Forward:F3}"));
    }

    private BaseEffect Add(EffectConfig row, string path = STRIKE, bool isLoadWait = false) =>
        mEffects.AddEffect(path, row, true, isLoadWait, false)!;

    private void Pass(int frames)
    {
        for (int i = 0; i < frames; i++)
        {
            mEffects.Loop();
            Step();
        }
    }

    private static List<ParticleSystem> Particles(SceneObject thing)
    {
        var systems = new List<ParticleSystem>();
        thing.GetInChildren(systems, inactive: true);
        return systems;
    }
}
