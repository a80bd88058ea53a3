namespace Kestrun.Config;

/// <summary>A jump that consists of several leaps. They are listed in order.</summary>
public sealed class JumpPathConfig : KxListConfig<JumpPathInfoConfig>
{
    public readonly List<JumpPathInfoConfig> paths = [];

    protected override void AddRow(JumpPathInfoConfig row) => paths.Add(row);
}

public sealed class JumpPathInfoConfig
{
    public float continueTime;
    [Numbers(3)]
    public float[]? downPos;
    public int jumpMotion;
    public int jumpType;
    public float gravitySpeed;
}
