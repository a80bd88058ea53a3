using System.Numerics;

namespace Kestrun.Server;

/// <summary>Whoever is somewhere in the world, as the others there see him.</summary>
internal abstract class Being(long id)
{
    /// <summary>What messages call it, in all places.</summary>
    public long Id => id;

    /// <summary>Null while nobody sees it. Places set this.</summary>
    public Place? Place { get; set; }

    public abstract Vector3 Position { get; set; }

    /// <summary>Fills the record of type "EntityAdd" from which clients make it.</summary>
    public abstract void Describe(SpObject record);

    /// <summary>Takes note of what happens around it, if it cares.</summary>
    public virtual void Hear(byte[] record)
    {
    }
}
