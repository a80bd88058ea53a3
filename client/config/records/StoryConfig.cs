using Newtonsoft.Json.Linq;

namespace Kestrun.Config;

/// <summary>A story that scripts play: the entities that take part, and what happens when.</summary>
public sealed class StoryConfig : KxConfig
{
    public TargetData? typeTarget;
    public BaseBlockData?[]? typeBlocks;

    /// <summary>
    /// Replaces the target and the blocks by objects of the right class for their type. If a story has no target, its
    /// blocks aren't replaced. Blocks of unknown types aren't replaced either.
    /// </summary>
    public override void ProcessOnLoad(JToken data)
    {
        base.ProcessOnLoad(data);
        if (typeTarget is null)
            return;

        // The serializer has created objects of the base classes, because it doesn't know the types. So read each of them
        // again with its own class.
        if (typeTarget.type == TargetData.ROLE)
            typeTarget = data["typeTarget"]!.ToObject<RoleTargetData>(ConfigHelper.jsonSerializer);

        for (int i = 0; i < typeBlocks?.Length; i++)
        {
            BaseBlockData? block = typeBlocks[i];
            Type? blockClass = block is null ? null : StoryBlocks.FindClass(block.type);
            if (blockClass is not null)
                typeBlocks[i] = (BaseBlockData?)data["typeBlocks"]![i]!.ToObject(blockClass, ConfigHelper.jsonSerializer);
        }
    }
}

/// <summary>The role or object that a story is about.</summary>
public class TargetData
{
    /// <summary>The type of a <see cref="RoleTargetData"/>. The types 1 and 3 use the base class.</summary>
    public const int ROLE = 2;

    public string? name;
    public int type;
}

/// <summary>A role that a story creates or finds in the scene.</summary>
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
