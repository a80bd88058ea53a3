using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <content>
/// The look of an entity: its model, the effects and followers of the items that it wears, and what is shown above its
/// head.
/// </content>
public abstract partial class BaseEntity
{
    /// <summary>
    /// How fast the name moves down or up when the entity lies down or rises, as a fraction of its normal height per
    /// second.
    /// </summary>
    private const float NAME_HEIGHT_SPEED = 1.2f;

    protected ModelConfig? mModelConfig;
    /// <summary>An additional offset of the name, for example while the player is riding.</summary>
    protected Vector3 mExtraNamePos;
    /// <summary>The current height of the name, as a fraction of its height above a standing entity.</summary>
    private float mNameHeight = 1;
    /// <summary>
    /// The IDs of the effects that are playing because of worn items. An effect that plays twice is listed twice.
    /// </summary>
    private readonly List<int> mBodyEffect = [];
    /// <summary>The worn items whose followers (see <see cref="FollowEntity"/>) were created or requested.</summary>
    private readonly List<int> mFollowerItems = [];
    private PropBaseData? mJumpId;
    /// <summary>
    /// The value of <see cref="IsHalfTransparent"/> that the model shows now. Null if the fade after death has changed
    /// the materials, so that they must be updated again.
    /// </summary>
    private bool? mIsShownTransparent = false;

    protected static ModelConfig? GetModelConfig(int modelId) =>
        ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId);

    /// <summary>Returns the model ID of the default mount, which replaces a mount that can't be loaded.</summary>
    /// <param name="path">The path of the model that can't be loaded.</param>
    /// <returns>0 if the default mount itself can't be loaded.</returns>
    protected static int GetReplacementMount(string path)
    {
        int defaultMount = EntityUtil.GetDefaultMountID();
        ModelConfig? model = GetModelConfig(defaultMount);
        return model is not null && model.modelPath != path ? defaultMount : 0;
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
        ChangeModel(outlook.curModel, updateAction: true);
        mEntityData.modelData.modelId = outlook.curModel;
        mEntityData.modelData.DirtyData();
        OnCreateFollowEntity();
    }

    /// <summary>Changes the model. The entity is hidden until the motions of the new model are available.</summary>
    /// <param name="updateAction">
    /// True to also use the new model's row in the table of actions, which lists the key frames of its motions.
    /// </param>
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

    public void UpdateMotionData(string? path) => mAnimation.UpdateMotionData(path, clearOld: true);

    /// <summary>Called when the model has a new object. Passes this object to all components.</summary>
    protected virtual void OnModelObjectChanged(object?[] args)
    {
        if (args is not [SceneObject body, ..])
            return;
        foreach (IComponent component in mComList)
            component.UpdateComponent(body);
        ScaleModel();
        CommonHelper.AddComponent<DataBehaviour>(body).id = id;
        ReapplyAppearance();
        OnEquipEffectChange();
    }

    /// <summary>
    /// True if the model must be half transparent. Players see hidden entities of their own side like this. Other
    /// players don't see these entities.
    /// </summary>
    protected virtual bool IsHalfTransparent => mEntityData.IsHideState();

    /// <summary>True if everything has been loaded that the entity needs to be shown.</summary>
    protected virtual bool IsReady => mMotionReady;

    /// <summary>
    /// Updates whether the entity is visible and whether it is half transparent. This runs in each frame, because both
    /// depend on many things: its team, the hero's team, a story, the number of players in view. An entity that fades
    /// out after its death keeps its look, and is hidden at the end of the fade.
    /// </summary>
    protected void UpdateAppearance()
    {
        bool isFadingOut = IsStateOn(State.DISAPPEAR);
        bool keepsVisibility = isFadingOut && !mEntityData.fadeHandler.faded;
        // This hides the entity if the scene doesn't allow it to be visible, for example after the fade.
        if (IsReady && !keepsVisibility)
            UpdateVisible(visible: true);
        if (isFadingOut)
        {
            // The fade changes the materials, so they must be updated again if the entity comes back to life.
            mIsShownTransparent = null;
            return;
        }

        if (mIsShownTransparent == IsHalfTransparent)
            return;
        mIsShownTransparent = IsHalfTransparent;
        if (IsHalfTransparent)
            SetMaterialEffect(SpecialEffect.Fade, true);
        else
            SetMaterialEffect(SpecialEffect.None);
    }

    /// <summary>Updates the look after the materials of the model have changed.</summary>
    protected void ReapplyAppearance()
    {
        // With this, an entity that must be half transparent gets that look again.
        mIsShownTransparent = false;
        UpdateAppearance();
    }

    private void ScaleModel()
    {
        if (mModelConfig is { modelScale: > 0 and var factor })
            mModel.SetScale(factor);
    }

    /// <summary>
    /// Updates the effects of the worn items. Effects that the old and the new items have in common continue.
    /// </summary>
    protected virtual void OnEquipEffectChange()
    {
        if (mModel.transform == null)
            return;
        List<int> wanted = GetWornEffects();
        // An effect can be worn several times. RemoveWornEffect ends all copies of it. If only some of them are
        // surplus, the last loop starts the others again.
        foreach (int effect in mBodyEffect.Distinct().ToArray())
        {
            int playingCount = mBodyEffect.Count(worn => worn == effect);
            int wantedCount = wanted.Count(worn => worn == effect);
            if (playingCount > wantedCount)
                RemoveWornEffect(effect);
        }

        // Start the effects that aren't playing yet.
        foreach (int effect in mBodyEffect)
            wanted.Remove(effect);
        foreach (int effect in wanted)
        {
            BaseEffect? started = PlayEffect(
                effect, BindType.Origin, parent: null, isLoadWait: true, relatedEntityId: 0, GetWornEffectTag(effect));
            if (started is not null)
                mBodyEffect.Add(effect);
        }
    }

    /// <summary>Returns the tag of a worn effect. It is negative, because positive tags are the IDs of buffs.</summary>
    private static int GetWornEffectTag(int effect) => -effect;

    /// <summary>Returns the effects that should play for the worn items.</summary>
    protected virtual List<int> GetWornEffects() => [.. mEntityData.outlook.effectList];

    protected void ClearEquipEffect()
    {
        while (mBodyEffect is [.., var effect])
            RemoveWornEffect(effect);
    }

    private void RemoveWornEffect(int effect)
    {
        mEffect?.RemoveByTagID(GetWornEffectTag(effect));
        mBodyEffect.RemoveAll(worn => worn == effect);
    }

    /// <summary>
    /// Replaces the followers (see <see cref="FollowEntity"/>) if the worn items that have followers have changed.
    /// </summary>
    protected void OnCreateFollowEntity()
    {
        if (mFollowerItems.SequenceEqual(mEntityData.outlook.flowList))
            return;
        OnDelFollowEntity();
        mFollowerItems.AddRange(mEntityData.outlook.flowList);
        foreach (int item in mFollowerItems)
            mEntityData.createHandler.AddCreateData(new FollowCoreData
            {
                etype = EntityType.Follow,
                configID = item,
                belongID = id,
                position = mEntityData.coreData.position,
            });
    }

    /// <summary>Removes the followers, also those that were requested but don't exist yet.</summary>
    private void OnDelFollowEntity()
    {
        mFollowerItems.Clear();
        mEntityData.createHandler.GetCreateList().RemoveAll(static core => core is FollowCoreData);
        mEntityData.delHandler.AddDelData(mEntityData.createHandler.GetFollowList());
        mEntityData.createHandler.ClearFollowList();
    }

    /// <summary>
    /// Sets which shadows the model has. An entity in a story (a scripted scene) has none, because the story has its
    /// own light.
    /// </summary>
    protected virtual void UpdateShadow() =>
        mModel.SetShadow(isStory ? ShadowType.None : ShadowType.Light | ShadowType.Image);

    /// <summary>
    /// True if the name and the HUD are shown: the model is visible, and the entity is neither appearing nor jumping.
    /// </summary>
    private bool IsNameVisible =>
        isActive && mEntityData.isInView && !IsStateOn(State.APPEAR) && mJumpId!.GetIntWithVariation() == 0;

    private Vector3 NamePosition => mModel.position + mModelConfig!.lifePos * mNameHeight + mExtraNamePos;

    /// <summary>
    /// The height of the name in the current state, as a fraction of its height above a standing entity.
    /// </summary>
    protected virtual float TargetNameHeight => 1;

    private void UpdateNameHeight()
    {
        float maxStep = NAME_HEIGHT_SPEED * Time.Delta;
        mNameHeight += Math.Clamp(TargetNameHeight - mNameHeight, -maxStep, maxStep);
    }

    protected virtual void UpdateName()
    {
        if (mModelConfig is null || mName is null)
            return;
        bool isShown = IsNameVisible;
        if (isShown)
            mName.UpdatePos(NamePosition);
        mName.SetVisible(isShown);
        // The dark spot on the ground has to disappear in the same cases, for example while the entity is jumping.
        mModel.SetShadowVisible(isShown);
    }

    protected virtual void UpdateHud()
    {
        if (mModelConfig is null || mHud is null)
            return;
        bool isShown = IsNameVisible;
        if (isShown)
            mHud.UpdatePos(NamePosition);
        mHud.SetVisible(isShown);
    }

    /// <summary>Makes a text or image that a script has created follow the entity.</summary>
    public void AddHudRelation(int hudInstanceId) => mHud?.AddRelation(hudInstanceId);
    public void ClearHudRelations() => mHud?.ClearRelations();

    public void SetServerDrawLineData(Vector3[] verts) => mDebugDraw?.SetServerDrawLineData(verts);
    public void SetDrawBoxData(Vector3[] verts) => mDebugDraw?.SetDrawBoxData(verts);
    [Given] public void AddLocalDrawLineVert(Vector3 vert) => mDebugDraw?.AddLocalDrawLineVert(vert);
    [Given] public void CleanLocalDrawLine() => mDebugDraw?.CleanLocalDrawLine();

    private void ResetAppearance()
    {
        mIsShownTransparent = false;
        mModelConfig = null;
        mExtraNamePos = default;
        mNameHeight = 1;
        mBodyEffect.Clear();
        mJumpId = null;
    }
}
