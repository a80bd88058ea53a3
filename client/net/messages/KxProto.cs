namespace Kestrun;

/// <summary>
/// What a reply of the server has said. A parser fills the same one for each reply, so keep nothing of it beyond the
/// callback.
/// </summary>
public class KxProto
{
    /// <summary>0 when the server did what it was asked.</summary>
    public int retCode;

    /// <summary>The whole reply, while it is being handled.</summary>
    public SpObject? originObj;

    public virtual void Reset() => retCode = 0;
    public virtual void Clean() => originObj = null;
    public bool IsSuccess() => retCode == 0;
}

/// <summary>Gets a reply.</summary>
public delegate void CallbackFunc(KxProto proto);
