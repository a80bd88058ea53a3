using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>The key frames of motions and bullets, which all entities share.</content>
public static partial class EntityUtil
{
    /// <summary>The length of a frame at 30 frames per second, in seconds.</summary>
    private const float FRAME_TIME = 0.0333f;

    /// <summary>The number of frames that the message about a hit takes from the server to the client.</summary>
    private const int NETWORK_DELAY_FRAMES = 4;

    private static readonly Dictionary<(int ModelId, string? Action), List<KeyData>> mActionKeyDic = [];
    private static readonly Dictionary<int, List<KeyData>> mBulletKeyDic = [];
    private static readonly Dictionary<(int Step, int ExprId, int BulletId, int ModelId), List<HitBoxStruct>>
        mHitBoxDic = [];

    /// <summary>Returns the key frames of a model's action. The list is shared and must not be changed.</summary>
    public static List<KeyData> GetActionKeyFrames(ModelConfig model, ActionConfig action)
    {
        if (!mActionKeyDic.TryGetValue((model.modelId, action.name), out List<KeyData>? keys))
        {
            keys = [];
            mActionKeyDic.Add((model.modelId, action.name), keys);
            CreateActionFrame(keys, action);
        }
        return keys;
    }

    /// <summary>
    /// Returns the key frames of a bullet. All bullets with the same model have the key frames of the first one.
    /// </summary>
    public static List<KeyData> GetBulletKeyFrames(ModelConfig model, BulletConfig bullet)
    {
        // Bullets with the same model share the key frames, which are those of the first bullet that needs them.
        if (!mBulletKeyDic.TryGetValue(model.modelId, out List<KeyData>? keys))
        {
            keys = [];
            mBulletKeyDic.Add(model.modelId, keys);
            CreateBulletFrame(keys, bullet);
        }
        return keys;
    }

    /// <summary>
    /// Adds the key frames of an action. Key frames with the same time happen in the order in which this method adds
    /// them.
    /// </summary>
    public static void CreateActionFrame(List<KeyData> keys, ActionConfig action)
    {
        AddKeyFrames(keys, KeyFrameType.CHECK_BOX, action.checkBox);
        AddKeyFrames(keys, KeyFrameType.HIT_BOX, action.hitBox);
        AddKeyFrames(keys, KeyFrameType.EFFECT, action.actionEffect);
        AddKeyFrames(keys, KeyFrameType.CAMERA_SHAKE, action.screenVibration);
        AddKeyFrames(keys, KeyFrameType.WHITE_COVER, action.flickWhite);
        AddKeyFrames(keys, KeyFrameType.RADIAL_BLUR, action.radialBlur);
        AddKeyFrames(keys, KeyFrameType.WEAPON_HIDE, action.weaponHide);
        AddKeyFrames(keys, KeyFrameType.BULLET, action.bullet);
        AddKeyFrames(keys, KeyFrameType.OFFSET, action.offset);
        AddKeyFrames(keys, KeyFrameType.AUDIO, action.audios);
    }

    public static void CreateBulletFrame(List<KeyData> keys, BulletConfig bullet)
    {
        AddKeyFrames(keys, KeyFrameType.CHECK_BOX, bullet.checkBox);
        AddKeyFrames(keys, KeyFrameType.HIT_BOX, bullet.hitBox);
        AddKeyFrames(keys, KeyFrameType.CAMERA_SHAKE, bullet.screenVibration);
        AddKeyFrames(keys, KeyFrameType.WHITE_COVER, bullet.flickWhite);
        AddKeyFrames(keys, KeyFrameType.RADIAL_BLUR, bullet.radialBlur);
        AddKeyFrames(keys, KeyFrameType.AUDIO, bullet.audios);
    }

    public static void AddKeyFrame(List<KeyData> keys, KeyFrameType type, float time, int index) =>
        keys.Add(new() { type = type, time = time, index = index });

    /// <summary>
    /// Returns the hits of an attack between one check box and the next. A check box is the moment at which an attack
    /// finds its targets. Also sets how many frames the damage of each hit has to wait.
    /// </summary>
    /// <param name="step">The number of the check box, from 1.</param>
    /// <param name="bulletId">
    /// The bullet, or 0 for an attack without a bullet. With a bullet, the skill and the model are ignored.
    /// </param>
    public static List<HitBoxStruct> GetHitBoxList(int step, int exprId, int bulletId, int modelId)
    {
        // Values that are ignored are 0 in the key.
        var attack = bulletId > 0 ? (step, 0, bulletId, 0) : (step, exprId, 0, modelId);
        if (mHitBoxDic.TryGetValue(attack, out List<HitBoxStruct>? hits))
            return hits;
        // A check box is a moment at which the attack finds its targets. A hit box is a moment at which they are hit. Unknown
        // attacks aren't stored, so that a faulty server can't fill the memory with them.
        var (checkBoxes, hitBoxes) = FindBoxes(exprId, bulletId, modelId);
        if (checkBoxes is null || hitBoxes is null)
            return [];
        if (step < 1 || step > checkBoxes.Length)
            return [];

        hits = [];
        mHitBoxDic.Add(attack, hits);
        // The targets of this check box are hit until the next check box finds new ones.
        float start = checkBoxes[step - 1].time;
        float end = step < checkBoxes.Length ? checkBoxes[step].time : float.PositiveInfinity;
        foreach (HitBoxStruct hit in hitBoxes)
        {
            if (hit.time < start || hit.time > end)
                continue;
            // The server reports the damage at the check box. The message arrives a few frames later, so wait fewer frames.
            int framesUntilHit = (int)MathF.Floor((hit.time - start) / FRAME_TIME);
            hit.SetDelayCount(framesUntilHit - NETWORK_DELAY_FRAMES);
            hits.Add(hit);
        }
        return hits;
    }

    /// <summary>Returns the check boxes and hit boxes of an attack in the tables. Both are null if there are none.</summary>
    private static (CheckBoxStruct[]?, HitBoxStruct[]?) FindBoxes(int exprId, int bulletId, int modelId)
    {
        if (bulletId > 0)
        {
            var bullet = ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bulletId);
            return (bullet?.checkBox, bullet?.hitBox);
        }
        if (exprId <= 0)
            return default;
        string? actionName = ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, exprId)?.actionName;
        if (actionName is null)
            return default;
        var actions = ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, modelId);
        ActionConfig? action = actions?.GetActionCfg(actionName);
        return (action?.checkBox, action?.hitBox);
    }

    private static void ClearKeyFrameCaches()
    {
        mActionKeyDic.Clear();
        mBulletKeyDic.Clear();
        mHitBoxDic.Clear();
    }

    private static void AddKeyFrames(List<KeyData> keys, KeyFrameType type, KxFrame[]? frames)
    {
        for (int i = 0; i < frames?.Length; i++)
            AddKeyFrame(keys, type, frames[i].time, i);
    }
}
