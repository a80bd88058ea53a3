using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>
/// A character's model that is shown in a window of the interface. The window decides where the model is placed.
/// </summary>
public sealed class OutlookEntity(SceneManager scene) : BaseEntity(scene)
{
    private PlayerModel mPlayerModel = null!;
    private Wardrobe mWardrobe = null!;
    private int mModelID;
    private int mRideModelId;
    private ModelConfig? mRideModelConfig;
    private bool isRide;

    public SceneObject? modelObject => mModel.modelObject;

    private static string? StandMotion => EntityUtil.GetMotion(State.STAND)?.FirstOrDefault();

    protected override void InitComponent()
    {
        mPlayerModel = new();
        mWardrobe = new(mPlayerModel);
        AddComponents(new KxListener(), new KxAnimation(), new KxEffect(), mPlayerModel, new KxMaterial());
    }

    protected override void GenEntityConfig() { }

    /// <summary>
    /// Starts only what is needed to show the model. The entity doesn't take part in the scene, and its look comes from
    /// the window.
    /// </summary>
    public override void Init()
    {
        StartComponents();
        mPlayerModel.SetAlwaysEffect();
        mEntityData.isInView = true;
        mEntityData.isInHide = false;
        Watch(mEntityData.outlook, OnChangeOutLook);
        // The property for riding may be set after the rest of the look.
        Watch(mEntityData.coreProp.GetProp(PropDefine.rideId)!, _ => UpdateOutLook(mEntityData.outlook));
        events.Listen(ComEvent.MODEL_CHANGE_EVENT, OnModelObjectChanged);
        events.Listen(ComEvent.LOAD_RIDE_COMPLETE, OnRideLoadComplete);
        events.Listen(ComEvent.MOTION_LOAD_COMPELTE, OnMotionLoadCompelte);
    }

    /// <summary>Shows the model, whatever the parameter says. The window decides when it is visible.</summary>
    public override void UpdateVisible(bool visible) => SetActive(true);

    protected override void UpdateOutLook(OutLookData outlook)
    {
        if (mModelID != outlook.curModel)
        {
            // How a character sits on a mount depends on the model, so it has to mount again.
            UnRide();
            mRideModelId = 0;
            mModelID = outlook.curModel;
            ChangeModel(mModelID, updateAction: true);
            mWardrobe.Reset();
            PlayMotion(StandMotion, isFix: true);
        }
        mWardrobe.Update(outlook);
        bool isRiding = mEntityData.coreProp.GetIntProp(PropDefine.rideId, withVariation: true) == 1;
        int mount = isRiding ? outlook.rideModelId : 0;
        if (mRideModelId != mount)
        {
            mRideModelId = mount;
            if (mount > 0)
                OnRide(mount);
            else
                UnRide();
        }
        // Show the new parts and the mount now, and not only in the next frame.
        Loop();
        OnEquipEffectChange();
    }

    private void OnRide(int modelId)
    {
        if (GetModelConfig(modelId) is not { } mount)
            return;
        UnRide();
        mRideModelConfig = mount;
        isRide = true;
        Wardrobe.PutOnMount(mPlayerModel, mount, mAnimation, mEntityData.coreData.prof);
    }

    private void UnRide()
    {
        if (!isRide)
            return;
        isRide = false;
        Wardrobe.TakeOffMount(mPlayerModel, mAnimation);
        PlayMotion(StandMotion, isFix: true);
    }

    private void OnRideLoadComplete(long value)
    {
        mAnimation.AppendMixMotion("mount_" + StandMotion);
        mAnimation.PlayMotion("ride_" + StandMotion, isCrossFade: false, loopCount: 1);
    }

    /// <summary>
    /// Replaces a model or mount that can't be loaded with the default one. If the default mount can't be loaded
    /// either, the character dismounts.
    /// </summary>
    /// <returns>False if nothing can replace it.</returns>
    public override bool LoadError(string path)
    {
        if (TryReplaceMissingModel(path, EntityUtil.GetDefaultModelIDByPath(path)))
            return true;
        if (path != mRideModelConfig?.modelPath)
            return false;
        int replacement = GetReplacementMount(path);
        if (replacement > 0)
            OnRide(replacement);
        else
            UnRide();
        return replacement > 0;
    }

    protected override void UpdateShadow() { }

    public override void Uninit()
    {
        // Remove the motions that were loaded from a file. Those that belong to the model itself must stay.
        if (!string.IsNullOrEmpty(mModelConfig?.motionPath))
            mAnimation.ClearAnimation();
        base.Uninit();
        mWardrobe.Reset();
        mModelID = mRideModelId = 0;
        mRideModelConfig = null;
        isRide = false;
    }
}
