namespace Kestrun;

/// <summary>What a reply of the server has said.</summary>
public class KxProto
{
    /// <summary>0 when the server did what it was asked.</summary>
    public int retCode;

    public virtual void Reset() => retCode = 0;
    public virtual void Clean() { }
    public bool IsSuccess() => retCode == 0;
}
