using Newtonsoft.Json.Linq;

namespace Kestrun.Config;

/// <summary>A story that the scripts play back: who takes part, and what happens when.</summary>
public sealed class StoryConfig : KxConfig
{
    public TargetData? typeTarget;
    public BaseBlockData?[]? typeBlocks;

    /// <summary>
    /// The mapper has made plain targets and blocks; here each becomes an object of the class that its type asks for.
    /// Stories without a target keep their plain blocks, and so do types that nobody knows.
    /// </summary>
    public override void ProcessOnLoad(JToken data)
    {
        base.ProcessOnLoad(data);
        if (typeTarget is null)
            return;

        if (typeTarget.type == TargetData.ROLE)
            typeTarget = data["typeTarget"]!.ToObject<RoleTargetData>(ConfigHelper.jsonSerializer);

        for (int i = 0; i < typeBlocks?.Length; i++)
        {
            if (typeBlocks[i] is { } block && StoryBlocks.ClassOf(block.type) is { } type)
                typeBlocks[i] = (BaseBlockData?)data["typeBlocks"]![i]!.ToObject(type, ConfigHelper.jsonSerializer);
        }
    }
}

/// <summary>Whom or what a story is about.</summary>
public class TargetData
{
    /// <summary>The type of a <see cref="RoleTargetData"/>; 1 and 3 are plain targets.</summary>
    public const int ROLE = 2;

    public string? name;
    public int type;
}

/// <summary>A role that a story brings along or finds in the scene.</summary>
[Given]
public sealed class RoleTargetData : TargetData
{
    public int configId = 1;
    [Numbers(3)]
    public float[]? initPos = [0, 0, 0];
    public bool initHide;
    [Numbers(3)]
    public float[]? towards = [0, 0, 0];
    public int createType;
}
