namespace Kestrun.Node;

public enum NodeType
{
    /// <summary>A single step.</summary>
    PROCESS = 0,

    /// <summary>Children one after another.</summary>
    SEQ = 1,

    /// <summary>One of two children, by the outcome of a check.</summary>
    CHECK = 2,

    /// <summary>All children at once.</summary>
    TOGETHER = 3,
}
