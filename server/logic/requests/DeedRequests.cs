using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// Requests to save the deeds of a hero, such as its first ride. Clients notice the deeds and report them. Characters
/// in the game talk about them later.
/// </summary>
internal static class DeedRequests
{
    private const string TOLD_OF_VICTORY = "told";

    /// <summary>
    /// All deeds, each with the kind of item that a hero must wear to have done it: a horse for the first ride, and a
    /// weapon for the report about the victory over the Old Cairn.
    /// </summary>
    private static readonly Dictionary<string, int> mRequiredItems =
        new() { ["rode"] = MagicType.RIDE, [TOLD_OF_VICTORY] = MagicType.WEAPON };

    public static void AddTo(RequestTable table) => table.Add("remember", SaveDeeds);

    /// <summary>
    /// Saves new deeds, except those that can't be true, and returns all deeds of the hero. The report about the
    /// victory completes the story, and everybody nearby is informed of that.
    /// </summary>
    private static int SaveDeeds(Hero hero, SpObject args, SpObject reply)
    {
        Role role = hero.Role;
        IEnumerable<string> reported = ProtoHelper.ToStringArray(args["deeds"])?.OfType<string>() ?? [];
        string[] newDeeds = [.. reported.Except(role.Deeds).Where(deed => CanBeTrue(deed, role))];
        role.Deeds = [.. role.Deeds, .. newDeeds];
        if (newDeeds.Contains(TOLD_OF_VICTORY))
            hero.Place?.SendToViewers(hero, ScriptEvent.Hailed, record => record.Insert("eid", hero.Id));
        SpObject list = ProtoHelper.GetObj();
        foreach (string deed in role.Deeds)
            list.Append(deed);
        reply.Insert("deeds", list);
        return 0;
    }

    private static bool CanBeTrue(string deed, Role role) =>
        mRequiredItems.TryGetValue(deed, out int slot) && role.Worn.Any(item => Items.GetSlot(item) == slot);
}
