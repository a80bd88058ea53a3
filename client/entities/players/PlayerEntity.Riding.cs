using System.Globalization;
using Kestrun.Config;
using Kestrun.Data;
using Newtonsoft.Json;

namespace Kestrun.Entity;

/// <content>The player's mount, and the passengers on it.</content>
public partial class PlayerEntity
{
    /// <summary>The value of the property "rideId" for a player who rides.</summary>
    private const int RIDING = 1;
    /// <summary>The number of the first seat behind the driver.</summary>
    private const int FIRST_PASSENGER = 2;

    private ModelConfig? mRideModelConfig;
    /// <summary>True if the player has to ride but can't at the moment.</summary>
    private bool mIsRidePending;
    /// <summary>True if the player is a passenger now but is still visible on foot.</summary>
    private bool mIsPassengerOnFoot;
    /// <summary>The clothes of the passengers' models, by the index of the seat.</summary>
    private readonly Dictionary<int, Wardrobe> mPassengerClothes = [];

    /// <summary>True if the player sits on another player's mount. That player's entity shows both.</summary>
    public bool IsPassenger => mPlayerData.coreProp.GetLongProp(PropDefine.driverId) != 0 &&
        mPlayerData.coreProp.GetIntProp(PropDefine.passengerId, withVariation: false) >= FIRST_PASSENGER;

    /// <summary>
    /// True if the player can ride now. Otherwise the player mounts as soon as nothing forbids it any more.
    /// </summary>
    private bool CanRide
    {
        get
        {
            bool isSitting = mPlayerData.coreProp.GetIntProp(PropDefine.impart, withVariation: true) != 0;
            bool isBusy = isSitting || HasPendingAction || ForbidsRiding(GetCurState());
            return !isBusy && !IsTransformed && !mPlayerData.IsSoulState();
        }
    }

    protected void UpdateRide() => OnRideChange(mPlayerData.coreProp.GetProp(PropDefine.rideId)!);

    private void RideIfPending()
    {
        if (mIsRidePending && CanRide)
            UpdateRide();
    }

    private void OnRideChange(KxData data)
    {
        if (data is not PropBaseData ride)
            return;
        bool isRiding = ride.GetIntWithVariation() == RIDING;
        if (isRiding && mPlayerData.isFilteredOut)
            return;
        // A player who can't ride now stays on foot and mounts later.
        mIsRidePending = isRiding && !CanRide;
        if (mIsRidePending)
        {
            UnRide();
            return;
        }
        if (!isRiding)
            UnRide();
        // Changes of the clothes must not make the player dismount.
        else if (!mPlayerData.isRide || mRideModelConfig?.modelId != mPlayerData.outlook.rideModelId)
            Ride();
        OnUpdateMoreMount();
    }

    /// <returns>False if the player can't ride now.</returns>
    public virtual bool Ride()
    {
        UnRide();
        int model = mPlayerData.outlook.rideModelId;
        if (IsTransformed || mPlayerData.IsSoulState() || model <= 0)
            return false;
        mRideModelConfig = GetModelConfig(model);
        if (mRideModelConfig is not { } mount)
        {
            LogHelper.Error($"PlayerEntity:Ride() can't find config modelID = {model}");
            return false;
        }
        Wardrobe.PutOnMount(mPlayerModel, mount, mAnimation, mPlayerData.coreData.prof);
        mExtraNamePos = mount.lifePos;
        mPlayerData.isRide = true;
        return true;
    }

    /// <returns>False if the player wasn't riding.</returns>
    public virtual bool UnRide()
    {
        if (!mPlayerData.isRide)
            return false;
        Wardrobe.TakeOffMount(mPlayerModel, mAnimation);
        mExtraNamePos = default;
        PlayStateMotion(GetCurState());
        mPlayerData.isRide = false;
        return true;
    }

    private void OnRideLoadComplete(long value) => PlayMountMotion();

    /// <summary>Returns whether this state forbids riding. A rider who enters it dismounts.</summary>
    private static bool ForbidsRiding(int state) => state is State.SKILL or State.SPRINT or State.FLOAT or State.FLY or
        State.FLOORDOWN or State.CLIMBUP or State.DIE or State.STUN or State.FROZEN or State.JUMP;

    /// <summary>
    /// Plays the motions of the rider and the mount. Riders can only stand or run, so other activities end first.
    /// </summary>
    private void PlayMountMotion()
    {
        if (!IsStateOn(State.STAND) && !IsStateOn(State.RUN))
        {
            EndActivities();
            SetCurState(State.STAND);
        }
        // Special motions that a player has for a state are only used on foot.
        if (mStateMotion is not [var normal, ..])
            return;
        mAnimation.AppendMixMotion("mount_" + normal);
        PlayMotion("ride_" + normal, isFix: false);
    }

    /// <summary>Reacts to a hit.</summary>
    protected override void OnBehit(KxData data)
    {
        // A light hit only hurts a rider. Other hits make the player dismount.
        if (mPlayerData.isRide && data is BeHitBoxData hit && IsLightHit(hit))
        {
            OnGotDamage(hit.hitId, hit.hurt, hit.hitBoxConfig);
            return;
        }
        UnRide();
        base.OnBehit(data);
    }

    /// <summary>Returns whether a hit only makes its target stagger.</summary>
    private static bool IsLightHit(BeHitBoxData hit) =>
        EntityUtil.GetState(hit.targetMotion) is State.RIGIDITY or State.RigiditySlight;

    protected override void OnUseSkill()
    {
        if (mSkillConfig is not null)
            UnRide();
        base.OnUseSkill();
    }

    /// <summary>Replaces a mount that can't be loaded with the default one.</summary>
    /// <returns>False if nothing can replace it.</returns>
    public override bool LoadError(string path)
    {
        if (base.LoadError(path))
            return true;
        mPlayerModel.SkipMissingFile(path);
        if (path != mRideModelConfig?.modelPath)
            return false;
        int replacement = GetReplacementMount(path);
        if (replacement > 0)
            mPlayerData.outlook.rideModelId = replacement;
        else
            UnRide();
        return replacement > 0;
    }

    private void OnRideMagicIdChange(KxData data) => OnUpdateMoreMount();

    private void OnUpdateMoreMount()
    {
        mPlayerModel.DeleteMoreMountModel();
        mPassengerClothes.Clear();
        OnUpdateMoreMountInfo();
    }

    /// <summary>Updates the passengers after a change. The driver's entity shows their models.</summary>
    protected virtual void OnUpdateMoreMountInfo()
    {
        if (!isStory)
            UpdatePassengerVisibility();
        if (GetSharedMount() is { } mount)
        {
            // The callings (character classes) of the riders are numbers, which the server sends as texts. The first one
            // is that of the driver, so the passenger on seat 0 has the second one.
            List<string> callings = GetRiderCallings();
            for (int seat = 0; seat + 1 < callings.Count; seat++)
                if (int.TryParse(callings[seat + 1], CultureInfo.InvariantCulture, out int profession) && profession > 0)
                    AddPassenger(seat, GetPassengerModel(mount.passengerModel, profession));
            HidePassengersOnFoot();
        }
        // While a player is a passenger, changes of the worn effects are ignored. If that is over, apply them now.
        OnEquipEffectChange();
    }

    /// <summary>Returns the item that the driver of the shared mount uses, or null if the player doesn't share a mount.</summary>
    private MagicalConfig? GetSharedMount()
    {
        PropData props = mPlayerData.coreProp;
        if (props.GetLongProp(PropDefine.driverId) == 0)
            return null;
        int item = props.GetIntProp(PropDefine.driverMagicalId, withVariation: false);
        return ConfigHelper.GetConfig<MagicalConfig>(ResourceDefine.MagicCfg, item);
    }

    /// <summary>Adds the model of a passenger to the mount.</summary>
    private void AddPassenger(int seat, int modelId)
    {
        mPlayerModel.MoreRideMount(modelId, seat);
        if (mPlayerModel.GetPassenger(seat) is { } passenger)
            mPassengerClothes[seat] = new(passenger);
    }

    /// <summary>
    /// Puts the passengers' clothes on their models on the mount. This runs in each frame, because the clothes can
    /// change and the data of a passenger can arrive late.
    /// </summary>
    private void UpdatePassengerClothes()
    {
        foreach ((int seat, Wardrobe clothes) in mPassengerClothes)
            if (scene.FindPassenger(id, seat + FIRST_PASSENGER) is { } passenger)
                clothes.Update(passenger.outlook);
    }

    /// <summary>
    /// Hides this player's entity if the player is a passenger, because the driver's entity shows all passengers. If
    /// the entity is visible now, it is hidden later, when its model on the mount has loaded.
    /// </summary>
    protected void UpdatePassengerVisibility()
    {
        mIsPassengerOnFoot = IsPassenger && isActive;
        mPlayerData.SetCarried(IsPassenger && !isActive);
    }

    /// <summary>Hides the passengers on foot whose models are visible on this player's mount by now.</summary>
    private void HidePassengersOnFoot()
    {
        foreach (int seat in mPassengerClothes.Keys)
            if (scene.FindPassenger(id, seat + FIRST_PASSENGER) is { } passenger)
                scene.GetObjectById<PlayerEntity>(passenger.id)?.HideIfShownOnMount();
    }

    /// <summary>Hides a passenger on foot as soon as its model on the mount is visible.</summary>
    private void HideIfShownOnMount()
    {
        if (!mIsPassengerOnFoot || IsPassengerModelLoading())
            return;
        mIsPassengerOnFoot = false;
        mPlayerData.SetCarried(true);
    }

    private bool IsPassengerModelLoading()
    {
        PropData props = mPlayerData.coreProp;
        int seat = props.GetIntProp(PropDefine.passengerId, withVariation: false) - FIRST_PASSENGER;
        var driver = scene.GetObjectById<PlayerEntity>(props.GetLongProp(PropDefine.driverId));
        return driver is { isActive: true } && driver.mPlayerModel.IsPassengerLoading(seat);
    }

    /// <summary>
    /// Returns the callings (character classes) of all riders on this mount, as the server has sent them. The driver
    /// comes first.
    /// </summary>
    /// <returns>An empty list if the text can't be read.</returns>
    protected List<string> GetRiderCallings()
    {
        string text = mPlayerData.coreProp.GetStringProp(PropDefine.passengerProfs);
        List<string> callings = [];
        try
        {
            if (text.Length > 0 && JsonValue.Parse(text) is { IsArray: true } list)
                for (int i = 0; i < list.Count; i++)
                    callings.Add(list[i]?.ToString() ?? "");
        }
        catch (JsonException e)
        {
            LogHelper.Warning($"The riders of player {id} can't be read: {e.Message}");
        }
        return callings;
    }

    /// <summary>Returns the ID of a passenger's model, or 0.</summary>
    /// <param name="models">One model for all callings, or one for each calling.</param>
    /// <param name="profession">The number of the passenger's calling, from 1.</param>
    private static int GetPassengerModel(int[]? models, int profession)
    {
        if (models is [var onlyModel])
            return onlyModel;
        return models is not null && profession <= models.Length ? models[profession - 1] : 0;
    }
}
