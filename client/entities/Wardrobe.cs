using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>Puts on a figure what somebody's data says, as far as that has changed.</summary>
internal sealed class Wardrobe(IWearer wearer)
{
    private int mHead, mBody, mLeftWeapon, mRightWeapon;

    /// <returns>Whether it has other weapons now.</returns>
    public bool Update(OutLookData outlook)
    {
        Wear(Part.HEAD, ref mHead, outlook.headID);
        Wear(Part.BODY, ref mBody, outlook.bodyID);
        return Wear(Part.L_WEAPON, ref mLeftWeapon, outlook.leftWeaponID) |
            Wear(Part.R_WEAPON, ref mRightWeapon, outlook.rightWeaponID);
    }

    /// <summary>The figure is another one, or wears nothing of this for now: the next update puts on everything.</summary>
    public void Forget() => mHead = mBody = mLeftWeapon = mRightWeapon = 0;

    /// <summary>He sits on it, and moves as people of his calling do there.</summary>
    public static void Ride(IPlayerModel model, ModelConfig mount, IAnimation animation, int profession)
    {
        model.Ride(mount.modelPath);
        animation.AddMixMotionFile(mount.motionPath);
        animation.AddMixMotionFile($"{mount.path}/{EntityUtil.GetProfShortName(profession)}_{mount.motionPrefabName}");
    }

    public static void Dismount(IPlayerModel model, IAnimation animation)
    {
        animation.ClearMixMotionFile();
        animation.StopMixMotion();
        model.UnRide();
    }

    /// <param name="modelId">0 and less for what the figure has of its own.</param>
    private bool Wear(string part, ref int worn, int modelId)
    {
        if (worn == modelId)
            return false;
        worn = modelId;
        if (modelId <= 0)
            wearer.RevertPart(part);
        else
            wearer.ChangePart(part, ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)?.modelPath);
        return true;
    }
}
