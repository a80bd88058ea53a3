using Engine;

namespace Kestrun.Com;

/// <summary>The model of somebody who wears things and rides.</summary>
public sealed partial class PlayerModel : KxModel, IPlayerModel
{
    private readonly Costume mCostume;

    public PlayerModel() => mCostume = new(LoadGo);

    public bool isDressed
    {
        get
        {
            foreach (Passenger passenger in mPassengers.Values)
                if (passenger.Thing == null || !passenger.Costume.IsWhole)
                    return false;
            return mCostume.IsWhole && (mRidePath == "" || mRidePath == mMount?.Path);
        }
    }

    public void ChangePart(string part, string? path) => mCostume.ChangePart(part, path);
    public void RevertPart(string part) => mCostume.RevertPart(part);

    public void GiveUp(string path)
    {
        mCostume.GiveUp(path);
        foreach (Passenger passenger in mPassengers.Values)
            passenger.Costume.GiveUp(path);
    }

    public override void Loop()
    {
        if (mIsMountDue)
            LoadMount();
        Renew();
        ShowOrnaments();
        base.Loop();
    }

    protected override void UnInit()
    {
        base.UnInit();
        mCostume.Forget();
        mPassengers.Clear();
        mRidePath = "";
        mAlwaysEffect = false;
    }

    protected override bool LoadComplete(string path)
    {
        bool isMine = base.LoadComplete(path);
        if (mOriginObject == null)
            return isMine;
        mCostume.LoadComplete(path);
        mIsMountDue |= path == mRidePath;
        foreach (Passenger passenger in mPassengers.Values)
        {
            passenger.Costume.LoadComplete(path);
            if (passenger.Path == path)
                Seat(passenger);
        }
        return isMine;
    }

    protected override void AfterCreateObject()
    {
        // The object before may have been destroyed by others.
        mMount = null;
        mCostume.PutOn(mOriginObject!);
        mIsMountDue = true;
        Renew();
    }

    protected override void BeforeDestroyObject()
    {
        Dismount();
        // Who wears another model gets other clothes; what was asked for before there was a model still counts.
        mCostume.Forget();
        mPassengers.Clear();
        mCostume.TakeOff();
    }

    /// <summary>Whoever works with what the model shows hears that it has changed.</summary>
    private void Renew()
    {
        bool isNew = mCostume.Renew();
        foreach (Passenger passenger in mPassengers.Values)
            isNew |= passenger.Costume.Renew();
        if (isNew)
            SendEvent(ComEvent.MODEL_RENDER_EVENT, 0);
    }
}
