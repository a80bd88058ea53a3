using Engine;
using Kestrun.Config;

namespace Kestrun.Com;

/// <content>What the avatar rides, and who rides along.</content>
public sealed partial class PlayerModel
{
    private readonly Dictionary<int, Passenger> mPassengers = [];
    private Mount? mMount;
    private string mRidePath = "";
    /// <summary>To be fetched with the next step, when everybody knows the rider's own object.</summary>
    private bool mIsMountDue;
    private int mQuality = -1;
    private bool mAlwaysEffect;

    public void Ride(string? path)
    {
        if (string.IsNullOrEmpty(path))
            return;
        mRidePath = path;
        mIsMountDue = true;
    }

    public void UnRide()
    {
        mRidePath = "";
        Dismount();
        mPassengers.Clear();
    }

    public void SetAlwaysEffect() => mAlwaysEffect = true;

    public void MoreRideMount(int modelId, int index)
    {
        int seats = ConfigHelper.GetParamConfig()?.GetInt("multipleMountMaGuest", -1) ?? 0;
        if (index < 0 || index >= seats || mPassengers.ContainsKey(index) ||
            ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)?.modelPath is not { } path)
            return;
        Seat(mPassengers[index] = new Passenger(path, index + 1, new(LoadGo)));
    }

    public IWearer? GetPassenger(int index) => mPassengers.GetValueOrDefault(index)?.Costume;
    public bool IsAwaited(int index) => mPassengers.GetValueOrDefault(index) is { } passenger && passenger.Thing == null;

    public void DeleteMoreMountModel()
    {
        foreach (Passenger passenger in mPassengers.Values)
            Unseat(passenger);
        mPassengers.Clear();
    }

    private void LoadMount()
    {
        mIsMountDue = false;
        string path = mRidePath;
        if (path != "" && path != mMount?.Path && mOriginObject != null)
            LoadGoInstance(path, mount => OnMountLoaded(path, mount));
    }

    private void OnMountLoaded(string path, SceneObject thing)
    {
        bool isWanted = mOriginObject != null && path == mRidePath && path != mMount?.Path;
        if (isWanted)
            Dismount();
        Mount? mount = isWanted ? Mount.Saddle(path, thing, mOriginObject!) : null;
        if (mount is null)
        {
            DestroyObj(path, thing);
            return;
        }
        mMount = mount;
        mQuality = -1;
        TakeRenders(mount.Skeleton.SceneObject);
        if (mount.Skin != null)
            mCostume.Add(Part.MOUNT, new(mount.Skin, mount.Skin.Bones));
        OnBodyChanged(mount);
        foreach (Passenger passenger in mPassengers.Values)
            Seat(passenger);
        SendEvent(ComEvent.LOAD_RIDE_COMPLETE, 0);
    }

    private void Dismount()
    {
        if (mMount is not { } mount)
            return;
        mMount = null;
        foreach (Passenger passenger in mPassengers.Values)
            Unseat(passenger);
        if (mount.Skeleton != null)
        {
            SendEvent(ComEvent.MODEL_REMOVE_EVENT, [mount.Skeleton.SceneObject]);
            LoseRenders(mount.Skeleton.SceneObject);
        }
        mount.Unsaddle();
        DestroyObj(mount.Path, mount.Thing);
        mCostume.RevertPart(Part.MOUNT);
        OnBodyChanged(mount);
    }

    private void OnBodyChanged(Mount mount)
    {
        if (!mount.ChangesBody)
            return;
        FitShadow();
        SendEvent(ComEvent.BEHIT_BOX_UPDATE_EVENT, 0);
    }

    private void ShowOrnaments()
    {
        if (mMount is null || mAlwaysEffect)
            return;
        int quality = GlobalContext.performManager.GetQuality();
        if (quality == mQuality)
            return;
        mQuality = quality;
        mMount.ShowOrnaments(quality);
    }

    /// <summary>He comes when there is a seat for him.</summary>
    private void Seat(Passenger passenger)
    {
        if (mMount is null || passenger.Thing != null)
            return;
        LoadGoInstance(passenger.Path, thing =>
        {
            Transform? seat = mMount is null || passenger.Thing != null || !mPassengers.ContainsValue(passenger)
                ? null
                : GenTransByBone($"back_multi_mount_{passenger.Number}", $"multi_mount_{passenger.Number}");
            if (seat == null)
            {
                DestroyObj(passenger.Path, thing);
                return;
            }
            passenger.Thing = thing;
            thing.Transform.SetParent(seat, keepWorld: false);
            CommonHelper.ResetTransform(thing.Transform);
            CommonHelper.SetGOLayer(thing.Transform, mOriginObject!.Layer);
            // What is above his figure, which moves, only puts it on the seat.
            AnimationPlayer? figure = thing.GetInChildren<AnimationPlayer>();
            passenger.Costume.PutOn(figure == null ? thing : figure.SceneObject);
            Renew();
            TakeRenders(thing);
        });
    }

    private void Unseat(Passenger passenger)
    {
        if (passenger.Thing == null)
            return;
        LoseRenders(passenger.Thing);
        passenger.Costume.TakeOff();
        DestroyObj(passenger.Path, passenger.Thing);
        passenger.Thing = null;
    }

    private sealed class Passenger(string path, int number, Costume costume)
    {
        public string Path { get; } = path;
        /// <summary>Of his seat, from 1.</summary>
        public int Number { get; } = number;
        public SceneObject? Thing { get; set; }
        public Costume Costume { get; } = costume;
    }
}
