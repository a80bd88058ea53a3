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
    private const int LAYER = 11;

    private readonly KxListener mListener = new();
    private readonly KxModel mModel;
    private readonly List<ComEvent> mEvents = [];

    public ModelTests()
    {
        mModel = CreateComponent(new KxModel(), mListener);
        foreach (ComEvent id in (ComEvent[])[ComEvent.MODEL_VISIBLE_EVENT, ComEvent.LOAD_NULL_ERROR])
            mListener.AddEvent(id, (long _) => mEvents.Add(id));
        foreach (ComEvent id in (ComEvent[])
            [ComEvent.MODEL_CREATED_EVENT, ComEvent.MODEL_CHANGE_EVENT, ComEvent.MODEL_REMOVE_EVENT])
            mListener.AddEvent(id, (object?[] _) => mEvents.Add(id));
    }

    [Fact]
    public void Values_that_are_set_before_the_object_is_loaded_are_applied_to_it()
    {
        Vector3 position = new(4, 0, 5);
        Quaternion rotation = Angles.ToRotation(new(0, 90, 0));
        mModel.SetIntialTransform(new(1, 2, 3), rotation);
        mModel.SetPosition(position, isWorld: true);
        mModel.UpdateLayer(LAYER);
        // The layer 0 is ignored.
        mModel.UpdateLayer(0);
        // There is no object yet, because the bundle with the ram isn't open.
        mModel.ChangeModelByPath(RAM);
        Assert.Equal([ComEvent.LOAD_NULL_ERROR], mEvents);
        Assert.Equal(position, mModel.position);
        Assert.Null(mModel.GetBone(EffectLocType.Self));
        // An object that doesn't exist can't be shown, and this request isn't stored.
        Assert.False(mModel.SetVisible(true));

        mEvents.Clear();
        OpenBundles("resources_prefab_role*");
        mListener.Post(ComEvent.LOAD_COMPLETE, RAM);
        Assert.Equal([ComEvent.MODEL_CREATED_EVENT, ComEvent.MODEL_VISIBLE_EVENT, ComEvent.MODEL_CHANGE_EVENT], mEvents);
        Assert.Equal(position, mModel.modelObject!.Transform.Position);
        Assert.Equal(0, Angles.GetAngle(rotation, mModel.rotation));
        Assert.Equal(LAYER, mModel.GetBone(EffectLocType.Head)!.SceneObject.Layer);

        // The object is hidden until the owner shows it.
        Assert.All(GetMeshRenderers(mModel), renderer => Assert.False(renderer.Enabled));
        Assert.True(mModel.SetVisible(true));
        Assert.All(GetMeshRenderers(mModel), renderer => Assert.True(renderer.Enabled));
    }

    [Fact]
    public void A_gradual_turn_that_was_replaced_before_the_object_was_loaded_does_not_happen()
    {
        Quaternion rotation = Angles.ToRotation(new(0, 90, 0));
        mModel.SetRotation(Angles.ToRotation(new(0, 180, 0)), isAnim: true, rotateSpeed: 90);
        mModel.SetRotation(rotation, isAnim: false, rotateSpeed: 0);

        OpenBundles("resources_prefab_role*");
        mModel.ChangeModelByPath(RAM);
        Step();
        mModel.Loop();

        Assert.Equal(0, Angles.GetAngle(rotation, mModel.rotation));
    }

    [Fact]
    public void A_new_object_replaces_the_old_one_which_returns_to_the_pool_unchanged()
    {
        OpenBundles("resources_prefab_role*");
        mModel.SetShadow(ShadowType.Image);
        mModel.ChangeModelByPath(RAM);
        SceneObject ram = mModel.modelObject!;
        ram.Transform.Position = new(7, 0, 8);
        Assert.All(GetMeshRenderers(mModel), renderer => Assert.False(renderer.CastShadows));
        Transform shadow = ram.Transform.Find("shadow")!;
        // Effects on the head are attached to a node below the bone.
        Transform head = mModel.GetBone(EffectLocType.Head)!;
        Assert.Equal("Bip001 Head", head.Parent!.Name);

        // The new object gets the position and the shadow of the old one.
        mEvents.Clear();
        mModel.ChangeModelByPath(CAIRN);
        Assert.Equal(ComEvent.MODEL_REMOVE_EVENT, mEvents[0]);
        Assert.Equal(new(7, 0, 8), mModel.position);
        Assert.Equal(mModel.transform, shadow.Parent);
        Assert.False(ram.ActiveSelf);

        // Another model gets the old object from the pool. It is visible and casts shadows again.
        var next = CreateComponent(new KxModel(), new KxListener());
        next.SetShadow(ShadowType.Light);
        next.ChangeModelByPath(RAM);
        Assert.Equal(ram, next.modelObject);
        Assert.Equal(head, next.GetBone(EffectLocType.Head));
        next.SetVisible(true);
        Assert.All(GetMeshRenderers(next), renderer => Assert.True(renderer.Enabled && renderer.CastShadows));
        Assert.Null(ram.Transform.Find("shadow"));
    }

    [Fact]
    public void A_flying_entity_has_no_dark_spot_if_the_sun_casts_a_shadow()
    {
        OpenBundles("resources_prefab_role*");
        Light sun = new SceneObject("sun", typeof(Light)).GetComponent<Light>()!;
        mModel.SetShadow(ShadowType.Light | ShadowType.Image | ShadowType.Flying);
        mModel.ChangeModelByPath(KESTREL);
        mModel.SetVisible(true);
        Assert.True(MoveAndGetSpotWidth(1) > 0);

        sun.Shadows = true;
        Assert.Equal(0, MoveAndGetSpotWidth(2));

        float nextX = 0;
        Allocations.AssertNone(() => MoveAndGetSpotWidth(nextX += 0.1f));

        // The spot is only updated if the entity has moved.
        float MoveAndGetSpotWidth(float x)
        {
            mModel.SetPosition(new(x, 0, 0), isWorld: true);
            mModel.Loop();
            return mModel.transform!.Find("shadow")!.LocalScale.X;
        }
    }

    [Fact]
    public void A_gradual_turn_has_the_given_speed_ends_exactly_and_stops_while_the_game_is_paused()
    {
        const float FRAME = 1 / 32f;
        OpenBundles("resources_prefab_role*");
        mModel.ChangeModelByPath(RAM);
        Quaternion target = Angles.ToRotation(new(0, 180, 0));
        mModel.SetRotation(target, isAnim: true, rotateSpeed: 90);

        // In a paused game, a frame takes no time. After that, one second turns the model by 90 of 180 degrees.
        RunFrames(1, seconds: 0);
        RunFrames(32, FRAME);
        Assert.Equal(90, Angles.GetAngle(mModel.rotation, target), 0.1);

        RunFrames(40, FRAME);
        Assert.Equal(target, mModel.rotation);

        void RunFrames(int count, float seconds)
        {
            for (int i = 0; i < count; i++)
            {
                Step(1, seconds);
                mModel.Loop();
            }
        }
    }

    [Fact]
    public void A_model_turns_to_a_point_unless_the_point_is_above_it()
    {
        OpenBundles("resources_prefab_role*");
        mModel.ChangeModelByPath(RAM);
        Quaternion rotation = Angles.ToRotation(new(0, 180, 0));
        mModel.SetRotation(rotation, isAnim: false, rotateSpeed: 0);

        // This point is 9 metres above the model, and only 5 centimetres beside it.
        mModel.FaceToPoint(mModel.position + new Vector3(0.05f, 9, 0), isAnim: false, rotateSpeed: 5);
        Assert.Equal(rotation, mModel.rotation);
        // "realForward" is the direction in which the model has to look at the end of a turn. There is no turn here.
        Assert.Equal(mModel.forward, mModel.realForward);

        // This one is 3 metres beside it, along x.
        mModel.FaceToPoint(mModel.position + new Vector3(3, 9, 0), isAnim: false, rotateSpeed: 5);
        Assert.Equal(1, mModel.forward.X, 5);
    }

    [Fact]
    public void An_effect_is_placed_relative_to_its_parent_and_has_the_same_layer()
    {
        OpenBundles("resources_prefab*");
        var parent = new SceneObject("parent") { Layer = LAYER };
        parent.Transform.Position = new(10, 0, 0);
        EffectModel effect = CreateComponent(new EffectModel(), mListener);
        effect.SetInitialParent(parent.Transform);
        effect.SetIntialTransform(new(0, 1, 0), default);

        effect.ChangeModelByPath("Prefab/Effect/General/strike.prefab");
        Assert.Equal(new(10, 1, 0), effect.position);
        Assert.Equal(LAYER, effect.modelObject!.Layer);

        // Another object for the same effect gets the same position.
        effect.ChangeModelByPath("Prefab/Effect/General/runes.prefab");
        Assert.Equal(new(10, 1, 0), effect.position);

        effect.SetPosition(new(3, 0, 0), isWorld: true);
        Assert.Equal(new(3, 0, 0), effect.position);
    }

    /// <summary>Returns the renderers of the body, without the shadow.</summary>
    private static List<Renderer> GetMeshRenderers(IModel model)
    {
        List<Renderer> renderers = [];
        model.modelObject!.GetInChildren(renderers);
        renderers.RemoveAll(renderer => renderer is not SkinnedMeshRenderer);
        Assert.NotEmpty(renderers);
        return renderers;
    }
}
