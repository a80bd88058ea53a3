using static Kestrun.Data.AoiMgr;

namespace Kestrun.Server;

/// <summary>Requests for fights: to use skills, to get up after a defeat, and to fight the guardian of a place.</summary>
internal static class FightRequests
{
    public static void AddTo(RequestTable table)
    {
        table.Add("skill", UseSkill);
        table.Add("getUp", GetUp);
        table.Add("helpUp", HelpUp);
        table.Add("strikeGuardian", StrikeGuardian);
        table.Add("defeatGuardian", DefeatGuardian);
        table.Add("seeGuardianFall", DropGuardianItem);
        table.Add("loseToGuardian", LoseToGuardian);
        table.Add("setVeteranMode", SendFightMode);
    }

    /// <summary>
    /// Handles a skill of the hero. The client sends this request for each check box of the skill, with the targets
    /// that it has found in the box. The first request also starts the skill.
    /// </summary>
    private static int UseSkill(Hero hero, SpObject args, SpObject reply)
    {
        int id = args.GetRequired("skill").AsInt();
        int step = args.GetRequired("step").AsInt();
        int bullet = args.GetRequired("bullet").AsInt();
        long[] targets = ProtoHelper.ToLongArrays(args["tars"]) ?? [];
        reply.Insert("time", args.GetRequired("time").AsInt());
        if (!hero.CanAct)
            return Refusal.NOT_NOW;

        // If the hero can't be at the reported position, it attacks from its old one. For a bullet, the position
        // isn't that of the hero.
        if (bullet == 0)
        {
            hero.Movement.TryMoveTo(args.GetRequired("pos").ReadVector());
            hero.TurnTo(hero.Position + args.GetRequired("forward").ReadVector());
        }

        bool isStart = step == 1 && bullet == 0;
        if (isStart)
        {
            Skill? skill = hero.Skills.BeginIfReady(id, hero.World.Schedule.Now, hero.Buffs);
            if (skill is null)
                return Refusal.NOT_NOW;
            hero.Riding.GetOff();
            hero.TriggerSkillFeatures(skill);
            hero.IdleAction.Stop();
            Attacks.SendSkillStart(hero, skill, targets.Take(SkillBook.MAX_TARGETS).Where(target => hero.Place!.Find(target) is Fighter));
        }

        (Skill Skill, Fighter[] Targets)? hit = hero.Skills.RegisterHits(hero, id, step, bullet, targets);
        if (hit is null)
            return 0;
        Attacks.HitTargets(hero, hit.Value.Skill, step, bullet, hit.Value.Targets);
        if (hit.Value.Targets is [var target, ..])
            hero.Kestrel?.AttackIfReady(target);
        return 0;
    }

    private static int GetUp(Hero hero, SpObject args, SpObject reply) => hero.Defeat.TryGetUp() ? 0 : Refusal.NOT_NOW;

    private static int HelpUp(Hero hero, SpObject args, SpObject reply)
    {
        if (!hero.CanAct || hero.Place!.Find(args.GetRequired("eid").AsLong()) is not Hero { Defeat.IsDefeated: true } defeatedHero)
            return Refusal.NOT_NOW;
        if (hero.GetHorizontalDistance(defeatedHero.VisiblePosition) > Hero.REACH)
            return Refusal.TOO_FAR;
        defeatedHero.Defeat.StartHelpFrom(hero);
        return 0;
    }

    private static int StrikeGuardian(Hero hero, SpObject args, SpObject reply)
    {
        hero.Place?.Guardian?.AddHit(hero, args.GetRequired("skill").AsInt(), args.GetRequired("striker").AsInt());
        return 0;
    }

    private static int DefeatGuardian(Hero hero, SpObject args, SpObject reply) =>
        hero.Place?.Guardian?.TryBeDefeatedBy(hero) == true ? 0 : Refusal.NOT_NOW;

    /// <summary>Drops the guardian's item. The client requests this when it has shown how the guardian falls.</summary>
    private static int DropGuardianItem(Hero hero, SpObject args, SpObject reply) =>
        hero.Place?.Guardian?.TryDropItem(hero) == true ? 0 : Refusal.NOT_NOW;

    private static int LoseToGuardian(Hero hero, SpObject args, SpObject reply) =>
        hero.Place?.Guardian?.TryDefeatHero(hero) == true ? 0 : Refusal.NOT_NOW;

    /// <summary>Answers that the server decides fights. In the other mode, each client would compute them itself.</summary>
    private static int SendFightMode(Hero hero, SpObject args, SpObject reply)
    {
        reply.Insert("mode", false);
        return 0;
    }
}
