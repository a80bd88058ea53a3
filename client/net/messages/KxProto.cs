namespace Kestrun;

/// <summary>
/// The content of a server's reply. The parser reuses the same object for each reply, so callbacks must not keep it.
/// </summary>
public class KxProto
{
    /// <summary>0 if the server has executed the request; otherwise an error code.</summary>
    public int retCode;

    /// <summary>
    /// The whole reply if a <see cref="CommonProtoParser"/> has read it. Null again as soon as the callback has
    /// returned.
    /// </summary>
    public SpObject? originObj;

    public virtual void Reset() => retCode = 0;
    public virtual void Clean() => originObj = null;
    public bool IsSuccess() => retCode == 0;
}

/// <summary>Handles a reply.</summary>
public delegate void CallbackFunc(KxProto proto);
