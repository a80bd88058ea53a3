using System.Numerics;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>A scene with all who are in it. They see one another.</summary>
/// <param name="isForOne">Nobody meets anybody here.</param>
internal sealed class Place(LogicSchema schema, int sceneId, Vector3 arrival, bool isForOne)
{
    private readonly List<Being> mBeings = [];

    public int SceneId => sceneId;

    /// <summary>Where those appear who haven't been here before.</summary>
    public Vector3 Arrival => arrival;

    /// <summary>The place as the next hero finds it.</summary>
    public Place ForNext() => isForOne ? new Place(schema, sceneId, arrival, isForOne) : this;

    /// <summary>Shows a being to the others, and the others to it.</summary>
    public void Enter(Being being)
    {
        if (being.Place == this)
            return;
        being.Place?.Leave(being);
        foreach (Being other in mBeings)
            being.Hear(schema.Around(AOIType.EntityAdd, other.Id, other.Describe));
        mBeings.Add(being);
        being.Place = this;
        Tell(being, AOIType.EntityAdd, being.Describe);
    }

    public void Leave(Being being)
    {
        Tell(being, AOIType.EntityDel, _ => { });
        mBeings.Remove(being);
        being.Place = null;
    }

    /// <summary>Tells everybody else here what a being does.</summary>
    /// <param name="fill">Fills the record, which has the type of the kind's name.</param>
    public void Tell(Being being, AOIType kind, Action<SpObject> fill)
    {
        byte[] record = schema.Around(kind, being.Id, fill);
        foreach (Being other in mBeings)
        {
            if (other != being)
                other.Hear(record);
        }
    }
}
