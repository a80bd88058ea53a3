using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Game;

namespace Kestrun.Entity;

/// <summary>Somebody's looks, for a window, which puts the model where it wants it.</summary>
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

    /// <summary>It takes no part in the scene: only its looks count, and these come from whoever wants it.</summary>
    public override void Init()
    {
        BeginComponents();
        mPlayerModel.SetAlwaysEffect();
        mEntityData.isInView = true;
        mEntityData.isInHide = false;
        Watch(mEntityData.outlook, OnChangeOutLook);
        // It may be told last of all whether it rides.
        Watch(mEntityData.coreProp.GetProp(PropDefine.rideId)!, _ => UpdateOutLook(mEntityData.outlook));
        events.Listen(ComEvent.MODEL_CHANGE_EVENT, OnModelObjectChanged);
        events.Listen(ComEvent.LOAD_RIDE_COMPLETE, OnRideLoadComplete);
        events.Listen(ComEvent.MOTION_LOAD_COMPELTE, OnMotionLoadCompelte);
    }

    public override void UpdateVisible(bool visible) => SetActive(true);

    protected override void UpdateOutLook(OutLookData outlook)
    {
        if (mModelID != outlook.curModel)
        {
            // Other people sit on a mount in another way.
            UnRide();
            mRideModelId = 0;
            mModelID = outlook.curModel;
            ChangeModel(mModelID, true);
            mWardrobe.Forget();
            PlayMotion(StandMotion, true);
        }
        mWardrobe.Update(outlook);
        int mount = mEntityData.coreProp.GetIntProp(PropDefine.rideId, true) == 1 ? outlook.rideModelId : 0;
        if (mRideModelId != mount)
        {
            mRideModelId = mount;
            if (mount > 0)
                OnRide(mount);
            else
                UnRide();
        }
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
        Wardrobe.Ride(mPlayerModel, mount, mAnimation, mEntityData.coreData.prof);
    }

    private void UnRide()
    {
        if (!isRide)
            return;
        isRide = false;
        Wardrobe.Dismount(mPlayerModel, mAnimation);
        PlayMotion(StandMotion, true);
    }

    private void OnRideLoadComplete(long value)
    {
        mAnimation.AppendMixMotion("mount_" + StandMotion);
        mAnimation.PlayMotion("ride_" + StandMotion, false, 1);
    }

    /// <summary>A mount that can't be loaded gives way to the usual one, as the model itself does, or to nothing.</summary>
    public override bool LoadError(string path)
    {
        if (ReplaceModel(path, EntityUtil.GetDefaultModelIDByPath(path)))
            return true;
        if (path != mRideModelConfig?.modelPath)
            return false;
        int usual = GetOtherMount(path);
        if (usual > 0)
            OnRide(usual);
        else
            UnRide();
        return usual > 0;
    }

    protected override void UpdateShadow() { }

    public override void Uninit()
    {
        if (!string.IsNullOrEmpty(mModelConfig?.motionPath))
            mAnimation.ClearAnimation();
        base.Uninit();
        mWardrobe.Forget();
        mModelID = mRideModelId = 0;
        mRideModelConfig = null;
        isRide = false;
    }
}
