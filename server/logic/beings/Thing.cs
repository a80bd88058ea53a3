using Kestrun.Config;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>Something that a hero can take with him: he bends down, and then has it.</summary>
internal abstract class Thing(World world) : Being(world.NextId())
{
    /// <summary>Seconds from the first movement until it is in his hand, and until he stands again.</summary>
    private static readonly float mGrasp = Tables.Parameters.GetFloat("graspTime");
    private static readonly float mBend = Tables.Parameters.GetFloat("bendTime");

    /// <summary>The row of "goods_type" that one has of it.</summary>
    public abstract int Item { get; }

    /// <summary>Nobody bends down for it yet.</summary>
    public bool IsFree { get; private set; } = true;

    protected World World => world;

    /// <summary>Nobody else has a right to it.</summary>
    public virtual bool IsFor(Hero hero) => true;

    /// <summary>It is his in a moment, unless he falls or leaves before.</summary>
    public void GoTo(Hero hero)
    {
        Place place = Place!;
        IsFree = false;
        Bend(hero, isDown: true);
        world.Schedule.After(mBend, () => Bend(hero, isDown: false));
        world.Schedule.After(mGrasp, () =>
        {
            IsFree = true;
            if (Place != place || hero.Place != place || !hero.IsTarget)
                return;
            place.Leave(this);
            OnTaken(place);
            Goods.Give(hero, Item);
        });
    }

    protected virtual void OnTaken(Place place)
    {
    }

    /// <summary>His own client knows already.</summary>
    private static void Bend(Hero hero, bool isDown) => hero.Place?.TellOthers(hero, AOIType.EntityInfoChanged, record =>
    {
        SpObject attributes = ProtoHelper.GetObj();
        attributes.Insert(Data.PropDefine.collectState, isDown);
        record.Insert("extraAttr", attributes);
    });
}
