using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Tests.Components;

public sealed class ModelTests : StageTest
{
    private const string RAM = "Prefab/Role/monster/Mossram/mossram.prefab";
    private const string KESTREL = "Prefab/Role/pet/Kestrel/kestrel.prefab";
    private const string CAIRN = "Prefab/Role/boss/Cairn/cairn.prefab";

    private readonly KxListener mListener = new();
    private readonly KxModel mModel;
    private readonly List<ComEvent> mHeard = [];

    public ModelTests()
    {
        mModel = CreateComponent(new KxModel(), mListener);
        foreach (ComEvent id in (ComEvent[])[ComEvent.MODEL_VISIBLE_EVENT, ComEvent.LOAD_NULL_ERROR])
            mListener.AddEvent(id, (long _) => mHeard.Add(id));
        foreach (ComEvent id in (ComEvent[])
            [ComEvent.MODEL_CREATED_EVENT, ComEvent.MODEL_CHANGE_EVENT, ComEvent.MODEL_REMOVE_EVENT])
            mListener.AddEvent(id, (object?[] _) => mHeard.Add(id));
    }

    [Fact]
    public void What_was_asked_before_the_object_came_holds_for_it()
    {
        Quaternion turned = Angles.ToRotation(new(0, 90, 0));
        mModel.SetIntialTransform(new(1, 2, 3), turned);
        mModel.SetPosition(new(4, 0, 5), true);
        mModel.UpdateLayer(11);
        mModel.UpdateLayer(0);
        Assert.False(mModel.SetVisible(true));
        mModel.ChangeModelByPath(RAM);
        Assert.Equal([ComEvent.LOAD_NULL_ERROR], mHeard);
        Assert.Equal(new(4, 0, 5), mModel.position);
        Assert.Null(mModel.GetBone(EffectLocType.Self));

        mHeard.Clear();
        OpenBundles("resources_prefab_role*");
        mListener.Post(ComEvent.LOAD_COMPLETE, RAM);
        Assert.Equal([ComEvent.MODEL_CREATED_EVENT, ComEvent.MODEL_VISIBLE_EVENT, ComEvent.MODEL_CHANGE_EVENT], mHeard);
        Assert.Equal(new(4, 0, 5), mModel.modelObject!.Transform.Position);
        Assert.Equal(0, Angles.GetAngle(turned, mModel.rotation));
        Assert.Equal(11, mModel.GetBone(EffectLocType.Head)!.SceneObject.Layer);
        // Its owner shows it when all else is ready.
        Assert.All(Renderers(mModel), render => Assert.False(render.Enabled));
        Assert.True(mModel.SetVisible(true));
        Assert.All(Renderers(mModel), render => Assert.True(render.Enabled));
    }

    [Fact]
    public void A_slow_turn_that_was_overruled_before_the_object_came_doesnt_happen()
    {
        Quaternion turned = Angles.ToRotation(new(0, 90, 0));
        mModel.SetRotation(Angles.ToRotation(new(0, 180, 0)), true, 90);
        mModel.SetRotation(turned, false, 0);
        OpenBundles("resources_prefab_role*");
        mModel.ChangeModelByPath(RAM);
        Step();
        mModel.Loop();
        Assert.Equal(0, Angles.GetAngle(turned, mModel.rotation));
    }

    [Fact]
    public void Another_object_takes_the_place_of_the_one_before_which_goes_to_the_pool_as_it_came()
    {
        OpenBundles("resources_prefab_role*");
        mModel.SetShadow(ShadowType.Image);
        mModel.ChangeModelByPath(RAM);
        SceneObject ram = mModel.modelObject!;
        ram.Transform.Position = new(7, 0, 8);
        Assert.All(Renderers(mModel), render => Assert.False(render.CastShadows));
        Transform shadow = ram.Transform.Find("shadow")!;
        Transform head = mModel.GetBone(EffectLocType.Head)!;
        Assert.Equal("Bip001 Head", head.Parent!.Name);

        mHeard.Clear();
        mModel.ChangeModelByPath(CAIRN);
        Assert.Equal(ComEvent.MODEL_REMOVE_EVENT, mHeard[0]);
        Assert.Equal(new(7, 0, 8), mModel.position);
        Assert.Equal(mModel.transform, shadow.Parent);
        Assert.False(ram.ActiveSelf);
        var next = CreateComponent(new KxModel(), new KxListener());
        next.SetShadow(ShadowType.Light);
        next.ChangeModelByPath(RAM);
        Assert.Equal(ram, next.modelObject);
        Assert.Equal(head, next.GetBone(EffectLocType.Head));
        next.SetVisible(true);
        Assert.All(Renderers(next), render => Assert.True(render.Enabled && render.CastShadows));
        Assert.Null(ram.Transform.Find("shadow"));
    }

    [Fact]
    public void What_flies_has_one_shadow()
    {
        OpenBundles("resources_prefab_role*");
        Light sun = new SceneObject("sun", typeof(Light)).GetComponent<Light>()!;
        mModel.SetShadow(ShadowType.Light | ShadowType.Image | ShadowType.Flying);
        mModel.ChangeModelByPath(KESTREL);
        mModel.SetVisible(true);
        Assert.True(WidthOfSpot(1) > 0);
        sun.Shadows = true;
        Assert.Equal(0, WidthOfSpot(2));
        float way = 0;
        Allocations.AssertNone(() => WidthOfSpot(way += 0.1f));

        float WidthOfSpot(float x)
        {
            mModel.SetPosition(new(x, 0, 0), true);
            mModel.Loop();
            return mModel.transform!.Find("shadow")!.LocalScale.X;
        }
    }

    [Fact]
    public void A_turn_takes_its_time_ends_on_its_target_and_waits_while_the_game_does()
    {
        OpenBundles("resources_prefab_role*");
        mModel.ChangeModelByPath(RAM);
        Quaternion target = Angles.ToRotation(new(0, 180, 0));
        mModel.SetRotation(target, true, 90);
        Turn(0, 1);
        Turn(1 / 32f, 32);
        Assert.Equal(90, Angles.GetAngle(mModel.rotation, target), 0.1);
        Turn(1 / 32f, 40);
        Assert.Equal(target, mModel.rotation);

        // Neither who stands on the spot nor who stands above it is a way to look.
        mModel.FaceToPoint(mModel.position + new Vector3(0.05f, 9, 0), false, 5);
        Assert.Equal(target, mModel.rotation);
        Assert.Equal(mModel.forward, mModel.realForward);
        mModel.FaceToPoint(mModel.position + new Vector3(3, 9, 0), false, 5);
        Assert.Equal(1, mModel.forward.X, 5);

        void Turn(float seconds, int steps)
        {
            for (int i = 0; i < steps; i++)
            {
                Step(1, seconds);
                mModel.Loop();
            }
        }
    }

    [Fact]
    public void An_effect_stands_in_its_parent_and_is_seen_with_it()
    {
        OpenBundles("resources_prefab*");
        var parent = new SceneObject("parent") { Layer = 11 };
        parent.Transform.Position = new(10, 0, 0);
        EffectModel effect = CreateComponent(new EffectModel(), mListener);
        effect.SetInitialParent(parent.Transform);
        effect.SetIntialTransform(new(0, 1, 0), default);
        effect.ChangeModelByPath("Prefab/Effect/General/strike.prefab");
        Assert.Equal(new(10, 1, 0), effect.position);
        Assert.Equal(11, effect.modelObject!.Layer);
        effect.ChangeModelByPath("Prefab/Effect/General/runes.prefab");
        Assert.Equal(new(10, 1, 0), effect.position);
        effect.SetPosition(new(3, 0, 0), isWorld: true);
        Assert.Equal(new(3, 0, 0), effect.position);
    }

    private static List<Renderer> Renderers(IModel model)
    {
        List<Renderer> found = [];
        model.modelObject!.GetInChildren(found);
        found.RemoveAll(render => render is not SkinnedMeshRenderer);
        Assert.NotEmpty(found);
        return found;
    }
}
