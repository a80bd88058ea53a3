using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>What a hero does to others, and they to him.</summary>
internal static class FightRequests
{
    public static void AddTo(RequestTable table)
    {
        table.Add("skill", UseSkill);
        table.Add("getUp", GetUp);
        table.Add("helpUp", HelpUp);
        table.Add("strikeGuardian", StrikeGuardian);
        table.Add("defeatGuardian", DefeatGuardian);
        table.Add("seeGuardianFall", SeeGuardianFall);
        table.Add("loseToGuardian", LoseToGuardian);
        table.Add("setVeteranMode", DecideFightMode);
    }

    /// <summary>The first box of a motion tells that the skill begins; all others that somebody was met.</summary>
    private static int UseSkill(Hero hero, SpObject args, SpObject reply)
    {
        int id = args.Need("skill").AsInt(), step = args.Need("step").AsInt(), bullet = args.Need("bullet").AsInt();
        long[] targets = ProtoHelper.ToLongArrays(args["tars"]) ?? [];
        reply.Insert("time", args.Need("time").AsInt());
        if (!hero.CanAct)
            return Refusal.NOT_NOW;
        // Where he can't be he strikes from where he is. An arrow is elsewhere than he.
        if (bullet == 0)
        {
            hero.Steps.TryGo(args.Need("pos").ReadVector());
            hero.Face(hero.Position + args.Need("forward").ReadVector());
        }
        if (step == 1 && bullet == 0)
        {
            if (hero.Skills.Begin(id, hero.World.Schedule.Now, hero.Buffs) is not { } skill)
                return Refusal.NOT_NOW;
            hero.Saddle.GetOff();
            hero.BeginSkill(skill);
            hero.Pastime.End();
            Blows.Show(hero, skill, targets.Take(SkillBook.MOST_FOUND).Where(target => hero.Place!.Find(target) is Fighter));
        }
        if (hero.Skills.Judge(hero, id, step, bullet, targets) is { } blow)
        {
            Blows.Strike(hero, blow.Skill, step, bullet, blow.Met);
            if (blow.Met is [var target, ..])
                hero.Kestrel?.Help(target);
        }
        return 0;
    }

    private static int GetUp(Hero hero, SpObject args, SpObject reply) => hero.Defeat.GetUp() ? 0 : Refusal.NOT_NOW;

    private static int HelpUp(Hero hero, SpObject args, SpObject reply)
    {
        if (!hero.CanAct || hero.Place!.Find(args.Need("eid").AsLong()) is not Hero { Defeat.IsFallen: true } friend)
            return Refusal.NOT_NOW;
        if (hero.DistanceTo(friend.Seen) > Hero.REACH)
            return Refusal.TOO_FAR;
        friend.Defeat.HelpUp(hero);
        return 0;
    }

    private static int StrikeGuardian(Hero hero, SpObject args, SpObject reply)
    {
        hero.Place?.Guardian?.Suffer(hero, args.Need("skill").AsInt(), args.Need("striker").AsInt());
        return 0;
    }

    private static int DefeatGuardian(Hero hero, SpObject args, SpObject reply) =>
        hero.Place?.Guardian?.TryFall(hero) == true ? 0 : Refusal.NOT_NOW;

    private static int SeeGuardianFall(Hero hero, SpObject args, SpObject reply) =>
        hero.Place?.Guardian?.TryLeave(hero) == true ? 0 : Refusal.NOT_NOW;

    private static int LoseToGuardian(Hero hero, SpObject args, SpObject reply) =>
        hero.Place?.Guardian?.TryWin(hero) == true ? 0 : Refusal.NOT_NOW;

    /// <summary>This server tells of fights itself; in the other mode each client would compute them.</summary>
    private static int DecideFightMode(Hero hero, SpObject args, SpObject reply)
    {
        reply.Insert("mode", false);
        return 0;
    }
}
