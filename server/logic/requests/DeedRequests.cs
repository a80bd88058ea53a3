using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>What heroes have done once, as far as people speak of it later. Their clients notice it, and the role keeps it.</summary>
internal static class DeedRequests
{
    private const string TOLD = "told";

    /// <summary>Each with what its hero wears since then: a horse to ride, and a weapon of the Old Cairn's to show.</summary>
    private static readonly Dictionary<string, int> mDeeds = new() { ["rode"] = MagicType.RIDE, [TOLD] = MagicType.WEAPON };

    public static void AddTo(RequestTable table) => table.Add("remember", Remember);

    /// <summary>What can't be true is left out. Who has told of his victory has come to the end of the story, for all to see.</summary>
    private static int Remember(Hero hero, SpObject args, SpObject reply)
    {
        Role role = hero.Role;
        IEnumerable<string> done = ProtoHelper.ToStringArray(args["deeds"])?.OfType<string>() ?? [];
        string[] news = [.. done.Except(role.Deeds).Where(deed => CanBeTrue(deed, role))];
        role.Deeds = [.. role.Deeds, .. news];
        if (news.Contains(TOLD))
            hero.Place?.Tell(hero, ScriptEvent.Hailed, record => record.Insert("eid", hero.Id));
        SpObject list = ProtoHelper.GetObj();
        foreach (string deed in role.Deeds)
            list.Append(deed);
        reply.Insert("deeds", list);
        return 0;
    }

    private static bool CanBeTrue(string deed, Role role) =>
        mDeeds.TryGetValue(deed, out int slot) && role.Worn.Any(item => Goods.SlotOf(item) == slot);
}
