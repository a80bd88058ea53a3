using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Entity;

/// <summary>
/// Changes the clothes and weapons of a model to those in an entity's data. Parts that haven't changed are left alone.
/// </summary>
internal sealed class Wardrobe(IDressable character)
{
    // The model IDs of the parts that the character wears now.
    private int mHead, mBody, mLeftWeapon, mRightWeapon;

    /// <summary>Changes all parts that differ from the entity's data.</summary>
    /// <returns>True if the weapons have changed.</returns>
    public bool Update(OutLookData outlook)
    {
        UpdatePart(Part.HEAD, ref mHead, outlook.headID);
        UpdatePart(Part.BODY, ref mBody, outlook.bodyID);
        bool hasLeftChanged = UpdatePart(Part.L_WEAPON, ref mLeftWeapon, outlook.leftWeaponID);
        bool hasRightChanged = UpdatePart(Part.R_WEAPON, ref mRightWeapon, outlook.rightWeaponID);
        return hasLeftChanged || hasRightChanged;
    }

    /// <summary>
    /// Makes sure that the next update changes all parts, for example because the model is a new one.
    /// </summary>
    public void Reset() => mHead = mBody = mLeftWeapon = mRightWeapon = 0;

    /// <summary>
    /// Puts the model on a mount and adds the motions for riding. Each calling (class of characters) has its own
    /// motions.
    /// </summary>
    public static void PutOnMount(IPlayerModel model, ModelConfig mount, IAnimation animation, int profession)
    {
        model.Ride(mount.modelPath);
        animation.AddMixMotionFile(mount.motionPath);
        animation.AddMixMotionFile($"{mount.path}/{EntityUtil.GetProfShortName(profession)}_{mount.motionPrefabName}");
    }

    public static void TakeOffMount(IPlayerModel model, IAnimation animation)
    {
        animation.ClearMixMotionFile();
        animation.StopMixMotion();
        model.UnRide();
    }

    /// <summary>Changes one part of the model if necessary.</summary>
    /// <param name="modelId">The ID of the new part's model. 0 or less to show the character's own part.</param>
    /// <returns>True if the part has changed.</returns>
    private bool UpdatePart(string part, ref int wornModelId, int modelId)
    {
        if (wornModelId == modelId)
            return false;
        wornModelId = modelId;
        if (modelId <= 0)
            character.RevertPart(part);
        else
            character.ChangePart(part, ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, modelId)?.modelPath);
        return true;
    }
}
