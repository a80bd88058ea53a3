/*
 * Defines the blocks of a story and the lookup from a block's type number to its class. A story is
 * first read with its blocks as BaseBlockData, which has only the shared fields.
 * StoryConfig.ProcessOnLoad then passes each block's type to StoryBlocks.FindClass and reads the
 * same JSON again as the class that it returns. A new kind of block therefore needs both a
 * subclass and an entry in the dictionary.
 */
namespace Kestrun.Config;

/// <summary>
/// A block of a story: something that happens at a certain time. If there is no special class for a type of block, this
/// class is used.
/// </summary>
[Given]
public class BaseBlockData
{
    public float beginTime;
    public float duration;
    /// <summary>
    /// Selects the subclass. The second reading fills this inherited field again, so the replaced
    /// block keeps its number.
    /// </summary>
    public int type;
}

/// <summary>Finds the class of a story block by the block's type.</summary>
public static class StoryBlocks
{
    /// <summary>
    /// Each class here must derive from BaseBlockData, because StoryConfig casts the object that it
    /// reads to that class. There is no entry for 5, so a block of that type stays a BaseBlockData.
    /// </summary>
    private static readonly Dictionary<int, Type> mClasses = new()
    {
        [1] = typeof(BindingCameraData),
        [2] = typeof(ShakeCameraData),
        [3] = typeof(MoveToPointData),
        [4] = typeof(TransformData),
        [6] = typeof(AIBlockData),
        [7] = typeof(RoleMotionData),
        [8] = typeof(EntitySkillData),
        [9] = typeof(EntityEffectData),
        [10] = typeof(DialogueData),
        [11] = typeof(BubbleData),
        [12] = typeof(BarrageData),
        [13] = typeof(TransformVisibleData),
        [14] = typeof(EntityVisibleData),
        [15] = typeof(ColorMaskData),
        [16] = typeof(PlayStoryAudioData),
        [17] = typeof(PlayStoryBgmData),
        [18] = typeof(CameraPathData),
        [19] = typeof(PlayStoryVoiceData),
        [20] = typeof(StopStoryAudioData),
        [21] = typeof(AddUIEffectData),
        [22] = typeof(TurnDirectionData),
        [23] = typeof(SceneMaskData),
    };

    /// <summary>
    /// Returns null for a number without an entry, and StoryConfig then keeps the block as it is.
    /// For example, 8 gives EntitySkillData, so skillId and skillLvl are read too, while 0 gives
    /// null.
    /// </summary>
    public static Type? FindClass(int blockType) => mClasses.GetValueOrDefault(blockType);
}

public sealed class BindingCameraData : BaseBlockData
{
    public float transTime;
    public bool isModelSpace;
    /// <summary>
    /// Must have exactly three numbers if it is given, as OrMore isn't set. It isn't marked as
    /// needed, so it can be null.
    /// </summary>
    [Numbers(3)]
    public float[]? posOffset;
    [Numbers(3)]
    public float[]? rotOffset;
}

public sealed class ShakeCameraData : BaseBlockData
{
    public int shakeId;
}

public sealed class MoveToPointData : BaseBlockData
{
    [Numbers(3)]
    public float[]? targetPoint;
    public float speed;
    public bool isTelesport;
    public int motionId;
    public string? profMotionIds;
    public string? moveMotion;
    public bool isIngrone;
}

public sealed class TransformData : BaseBlockData
{
    [Numbers(3)]
    public float[]? beginRotation;
    [Numbers(3)]
    public float[]? beginPosition;
    [Numbers(3)]
    public float[]? endRotation;
    [Numbers(3)]
    public float[]? endPositioin;
}

public sealed class AIBlockData : BaseBlockData
{
    public int aiType;
    public string? aiName;
}

public sealed class RoleMotionData : BaseBlockData
{
    public string? motionName;
    public int motionId;
    public string? profMotionIds;
}

public sealed class EntitySkillData : BaseBlockData
{
    public int skillId;
    /// <summary>
    /// The initializer runs before the JSON is read; by default, Json.NET leaves 1 here if the
    /// block has no skillLvl.
    /// </summary>
    public int skillLvl = 1;
}

public sealed class EntityEffectData : BaseBlockData
{
    public int effectId;
}

public sealed class DialogueData : BaseBlockData
{
    public int[]? modelIds;
    public string[]? names;
    public string[]? contents;
    public int[]? downTimes;
}

public sealed class BubbleData : BaseBlockData
{
    public string? content = "";
}

/// <summary>A line of text that crosses the screen.</summary>
public sealed class BarrageData : BaseBlockData
{
    public float[]? pos;
    public float speedIn;
    public float speedOut;
    public int frontSize;
    public float[]? frontColor;
    public bool isOutline;
    public float[]? outlineColor;
    public int msgId;
    public float frontSpacing;
}

public sealed class TransformVisibleData : BaseBlockData
{
    public int visibleType;
    public bool visible;
}

public sealed class EntityVisibleData : BaseBlockData
{
    public bool visible;
}

public sealed class ColorMaskData : BaseBlockData
{
    public float sAlpha;
    public float eAlpha;
    public string? color;
}

public sealed class PlayStoryAudioData : BaseBlockData
{
    public int soundId;
}

/// <summary>
/// Has the same field as the blocks for audio and voice, so only the type, 17 here, tells them
/// apart.
/// </summary>
public sealed class PlayStoryBgmData : BaseBlockData
{
    public int soundId;
}

public sealed class PlayStoryVoiceData : BaseBlockData
{
    public int soundId;
}

public sealed class StopStoryAudioData : BaseBlockData
{
    public bool isStopAudio;
    public bool isStopVoice;
}

public sealed class AddUIEffectData : BaseBlockData
{
    public int effectId;
    [Numbers(3)]
    public float[]? offset;
}

public sealed class TurnDirectionData : BaseBlockData
{
    public float angle;
}

public sealed class SceneMaskData : BaseBlockData
{
    public float fadeInTime;
    public float fadeOutTime;
}
