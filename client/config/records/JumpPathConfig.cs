namespace Kestrun.Config;

/// <summary>A jump that consists of several leaps. They are listed in order.</summary>
public sealed class JumpPathConfig : KxListConfig<JumpPathInfoConfig>
{
    public readonly List<JumpPathInfoConfig> paths = [];

    protected override void AddRow(JumpPathInfoConfig row) => paths.Add(row);
}

public sealed class JumpPathInfoConfig
{
    /// <summary>The time that the leap takes.</summary>
    public float continueTime;
    /// <summary>The position at which the leap ends.</summary>
    [Numbers(3)]
    public float[]? downPos;
    /// <summary>The index of the motion among the motions for jumps; negative for no other motion.</summary>
    public int jumpMotion;
    /// <summary>0 for a leap in a straight line, otherwise the type of its curve.</summary>
    public int jumpType;
    public float gravitySpeed;
}
