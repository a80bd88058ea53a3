namespace Kestrun.Node;

public enum NodeType
{
    /// <summary>A single step.</summary>
    PROCESS = 0,

    /// <summary>Runs its children one after another.</summary>
    SEQ = 1,

    /// <summary>Runs one of two children, depending on a check.</summary>
    CHECK = 2,

    /// <summary>Runs all children at the same time.</summary>
    TOGETHER = 3,
}
