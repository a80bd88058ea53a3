using Kestrun.Com;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>What happens in the course of a motion or a bullet's flight, for everybody who plays it.</content>
public static partial class EntityUtil
{
    /// <summary>Seconds of a frame of the game.</summary>
    private const float FRAME = 0.0333f;

    /// <summary>Frames that the server's word of a blow takes anyway.</summary>
    private const int FRAMES_ON_THE_WAY = 4;

    private static readonly Dictionary<(int ModelId, string? Action), List<KeyData>> mActionKeyDic = [];
    private static readonly Dictionary<int, List<KeyData>> mBulletKeyDic = [];
    private static readonly Dictionary<(int Step, int ExprId, int BulletId, int ModelId), List<HitBoxStruct>>
        mHitBoxDic = [];

    /// <summary>The key frames of a model's action. Nobody may change them.</summary>
    public static List<KeyData> GetActionKeys(ModelConfig model, ActionConfig action)
    {
        if (!mActionKeyDic.TryGetValue((model.modelId, action.name), out List<KeyData>? keys))
        {
            mActionKeyDic.Add((model.modelId, action.name), keys = []);
            CreateActionFrame(keys, action);
        }
        return keys;
    }

    /// <summary>The key frames of a bullet. Bullets that look alike share those of the first one.</summary>
    public static List<KeyData> GetBulletKeys(ModelConfig model, BulletConfig bullet)
    {
        if (!mBulletKeyDic.TryGetValue(model.modelId, out List<KeyData>? keys))
        {
            mBulletKeyDic.Add(model.modelId, keys = []);
            CreateBulletFrame(keys, bullet);
        }
        return keys;
    }

    /// <summary>What happens at the same time does so in this order.</summary>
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
    /// The moments at which an attack's blows land after one of its check boxes, and before the next. Each is told how
    /// many frames its damage waits.
    /// </summary>
    /// <param name="step">The number of the check box, from 1.</param>
    /// <param name="bulletId">0 for an attack by hand; otherwise only the bullet counts.</param>
    public static List<HitBoxStruct> GetHitBoxList(int step, int exprId, int bulletId, int modelId)
    {
        var attack = bulletId > 0 ? (step, 0, bulletId, 0) : (step, exprId, 0, modelId);
        if (mHitBoxDic.TryGetValue(attack, out List<HitBoxStruct>? hits))
            return hits;
        // Servers may name attacks that there aren't, without end: these aren't worth keeping.
        var (checkBoxes, hitBoxes) = FindBoxes(exprId, bulletId, modelId);
        if (checkBoxes is null || hitBoxes is null || step < 1 || step > checkBoxes.Length)
            return [];

        mHitBoxDic.Add(attack, hits = []);
        float start = checkBoxes[step - 1].time;
        float end = step < checkBoxes.Length ? checkBoxes[step].time : float.PositiveInfinity;
        foreach (HitBoxStruct hit in hitBoxes)
        {
            if (hit.time < start || hit.time > end)
                continue;
            hit.SetDelayCount((int)MathF.Floor((hit.time - start) / FRAME) - FRAMES_ON_THE_WAY);
            hits.Add(hit);
        }
        return hits;
    }

    private static (CheckBoxStruct[]?, HitBoxStruct[]?) FindBoxes(int exprId, int bulletId, int modelId)
    {
        if (bulletId > 0)
        {
            var bullet = ConfigHelper.GetConfig<BulletConfig>(ResourceDefine.BulletCfg, bulletId);
            return (bullet?.checkBox, bullet?.hitBox);
        }
        if (exprId <= 0 ||
            ConfigHelper.GetConfig<ExpreSkillConfig>(ResourceDefine.ExpreCfg, exprId) is not { actionName: { } name })
            return default;
        ActionConfig? action =
            ConfigHelper.GetConfig<ActionListConfig>(ResourceDefine.ActionCfg, modelId)?.GetActionCfg(name);
        return (action?.checkBox, action?.hitBox);
    }

    private static void ClearFrames()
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
