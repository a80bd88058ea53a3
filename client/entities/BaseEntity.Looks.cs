using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>What it looks like: its model, the effects and followers that it wears, and what hangs above its head.</content>
public abstract partial class BaseEntity
{
    /// <summary>By how much of its height a body goes down or up in a second.</summary>
    private const float BOWING = 1.2f;

    protected ModelConfig? mModelConfig;
    /// <summary>How much higher than usual its name hangs.</summary>
    protected Vector3 mExtraNamePos;
    /// <summary>How high its body is by now, as a part of how high it stands.</summary>
    private float mTall = 1;
    /// <summary>The effects that it wears, each as often as it plays.</summary>
    private readonly List<int> mBodyEffect = [];
    /// <summary>The items that follow it, or will as soon as it stands.</summary>
    private readonly List<int> mFollowing = [];
    private PropBaseData? mJumpId;
    /// <summary>It was last seen as <see cref="IsFaded"/> says; null when death has taken its looks since.</summary>
    private bool? mIsFaded = false;

    protected static ModelConfig? GetModelConfig(int modelId) =>
        ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId);

    /// <returns>The usual mount in place of one that can't be loaded; 0 when that is the usual one itself.</returns>
    protected static int GetOtherMount(string path)
    {
        int usual = EntityUtil.GetDefaultMountID();
        return GetModelConfig(usual) is { } other && other.modelPath != path ? usual : 0;
    }

    protected void OnChangeOutLook(KxData data)
    {
        if (data is OutLookData outlook)
            UpdateOutLook(outlook);
    }

    protected virtual void UpdateOutLook(OutLookData outlook)
    {
        if (mModelConfig?.modelId == outlook.curModel)
            return;
        ChangeModel(outlook.curModel, true);
        mEntityData.modelData.modelId = outlook.curModel;
        mEntityData.modelData.DirtyData();
        OnCreateFollowEntity();
    }

    /// <summary>It isn't seen until it can move as the new model does.</summary>
    /// <param name="updateAction">Its actions become those of the new model too.</param>
    public void ChangeModel(int modelId, bool updateAction)
    {
        if (modelId <= 0)
            return;
        mModelConfig = GetModelConfig(modelId);
        if (mModelConfig is null)
        {
            LogHelper.Warning($"KxEntity ChangeModel() can't find {modelId} model in config");
            return;
        }
        if (updateAction)
            mActionListConfig = ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, modelId);
        mMotionReady = false;
        SetActive(false);
        mModel.ChangeModelByPath(mModelConfig.modelPath);
        UpdateMotionData(mModelConfig.motionPath);
        ScaleModel();
    }

    public void UpdateMotionData(string? path) => mAnimation.UpdateMotionData(path, true);

    /// <summary>There is a new model object: every component begins to work with it.</summary>
    protected virtual void OnModelObjectChanged(object?[] args)
    {
        if (args is not [SceneObject body, ..])
            return;
        foreach (IComponent component in mComList)
            component.UpdateComponent(body);
        ScaleModel();
        CommonHelper.AddComponent<DataBehaviour>(body).id = id;
        AppearAnew();
        OnEquipEffectChange();
    }

    /// <summary>Who hides is seen through by those on his side. Nobody else sees him at all.</summary>
    protected virtual bool IsFaded => mEntityData.IsHideState();

    /// <summary>It has all that it needs to be seen.</summary>
    protected virtual bool IsReady => mMotionReady;

    /// <summary>
    /// It is seen or not, and as it is to be now, whatever has changed around it: its team, the hero's, a story, the room in the
    /// picture. Who vanishes goes on doing so, and isn't seen after that.
    /// </summary>
    protected void Appear()
    {
        bool isVanishing = IsStateOn(State.DISAPPEAR);
        if (IsReady && (!isVanishing || mEntityData.fadeHandler.faded))
            UpdateVisible(true);
        if (isVanishing)
            mIsFaded = null;
        if (isVanishing || mIsFaded == IsFaded)
            return;
        mIsFaded = IsFaded;
        if (IsFaded)
            SetMaterialEffect(SpecialEffect.Fade, true);
        else
            SetMaterialEffect(SpecialEffect.None);
    }

    /// <summary>Its surfaces are others than before, or have other looks.</summary>
    protected void AppearAnew()
    {
        mIsFaded = false;
        Appear();
    }

    private void ScaleModel()
    {
        if (mModelConfig is { modelScale: > 0 and var factor })
            mModel.SetScale(factor);
    }

    /// <summary>Plays what it wears now. What it wore before goes on.</summary>
    protected virtual void OnEquipEffectChange()
    {
        if (mModel.transform == null)
            return;
        List<int> wanted = FindWornEffects();
        // All of one kind end together, so if one is too many, the others begin anew.
        foreach (int effect in mBodyEffect.Distinct().ToArray())
            if (mBodyEffect.Count(worn => worn == effect) > wanted.Count(worn => worn == effect))
                EndBodyEffect(effect);
        foreach (int effect in mBodyEffect)
            wanted.Remove(effect);
        foreach (int effect in wanted)
        {
            if (PlayEffect(effect, BindType.Origin, null, true, 0, GetWornTag(effect)) is not null)
                mBodyEffect.Add(effect);
        }
    }

    /// <summary>Above 0 are those of buffs, which have numbers of their own.</summary>
    private static int GetWornTag(int effect) => -effect;

    /// <summary>Those that it is to have now.</summary>
    protected virtual List<int> FindWornEffects() => [.. mEntityData.outlook.effectList];

    protected void ClearEquipEffect()
    {
        while (mBodyEffect is [.., var effect])
            EndBodyEffect(effect);
    }

    private void EndBodyEffect(int effect)
    {
        mEffect?.RemoveByTagID(GetWornTag(effect));
        mBodyEffect.RemoveAll(worn => worn == effect);
    }

    /// <summary>Once it wears others than before, those that follow it come anew.</summary>
    protected void OnCreateFollowEntity()
    {
        if (mFollowing.SequenceEqual(mEntityData.outlook.flowList))
            return;
        OnDelFollowEntity();
        mFollowing.AddRange(mEntityData.outlook.flowList);
        foreach (int item in mFollowing)
            mEntityData.createHandler.AddCreateData(new FollowCoreData
            {
                etype = EntityType.Follow,
                configID = item,
                belongID = id,
                position = mEntityData.coreData.position,
            });
    }

    private void OnDelFollowEntity()
    {
        mFollowing.Clear();
        mEntityData.createHandler.GetCreateList().RemoveAll(static core => core is FollowCoreData);
        mEntityData.delHandler.AddDelData(mEntityData.createHandler.GetFollowList());
        mEntityData.createHandler.ClearFollowList();
    }

    /// <summary>Who plays a part in a story stands in its light.</summary>
    protected virtual void UpdateShadow() =>
        mModel.SetShadow(isStory ? ShadowType.None : ShadowType.Light | ShadowType.Image);

    /// <summary>Its body is seen, and neither comes just now nor jumps.</summary>
    private bool IsTagged =>
        isActive && mEntityData.isInView && !IsStateOn(State.APPEAR) && mJumpId!.GetIntTotal() == 0;

    private Vector3 TagPosition => mModel.position + mModelConfig!.lifePos * mTall + mExtraNamePos;

    /// <summary>How high its body is in its present state. What hangs above it goes down with whoever does.</summary>
    protected virtual float Tall => 1;

    private void Bow() => mTall += Math.Clamp(Tall - mTall, -BOWING * Time.Delta, BOWING * Time.Delta);

    protected virtual void UpdateName()
    {
        if (mModelConfig is null || mName is null)
            return;
        bool isShown = IsTagged;
        if (isShown)
            mName.UpdatePos(TagPosition);
        mName.SetVisible(isShown);
        mModel.SetShadowVisible(isShown);
    }

    protected virtual void UpdateHud()
    {
        if (mModelConfig is null || mHud is null)
            return;
        bool isShown = IsTagged;
        if (isShown)
            mHud.UpdatePos(TagPosition);
        mHud.SetVisible(isShown);
    }

    /// <summary>A text or picture of the scripts goes with it from now on.</summary>
    public void AddHudRelation(int hudInstanceId) => mHud?.AddRelation(hudInstanceId);
    public void ClearHudRelations() => mHud?.ClearRelations();

    public void SetServerDrawLineData(Vector3[] verts) => mDebugDraw?.SetServerDrawLineData(verts);
    public void SetDrawBoxData(Vector3[] verts) => mDebugDraw?.SetDrawBoxData(verts);
    [Given] public void AddLocalDrawLineVert(Vector3 vert) => mDebugDraw?.AddLocalDrawLineVert(vert);
    [Given] public void CleanLocalDrawLine() => mDebugDraw?.CleanLocalDrawLine();

    private void ForgetLooks()
    {
        mIsFaded = false;
        mModelConfig = null;
        mExtraNamePos = default;
        mTall = 1;
        mBodyEffect.Clear();
        mJumpId = null;
    }
}
