namespace Kestrun.Node;

/// <summary>
/// CNode checks again each frame until SUCCESS or FAILED is stored.
/// </summary>
public enum CheckNodeState
{
    INVALID = 0,
    WAITING = 1,
    SUCCESS = 2,
    FAILED = 3,
}
