using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// A hero that the server controls instead of a player, so that the start place looks busy. The hero walks from one
/// entity to the next, fights monsters, and rests from time to time.
/// </summary>
internal sealed class BotHero : Hero
{
    private const long FIRST_ID = 100_000;
    /// <summary>The probability that the bot rests instead of doing something else.</summary>
    private const float REST_PROBABILITY = 0.5f;
    /// <summary>The longest rest in seconds.</summary>
    private const float MAX_REST_TIME = 12;
    /// <summary>The distance in metres that the bot keeps from an entity when it walks there.</summary>
    private const float STOP_DISTANCE = 5;
    /// <summary>The highest number of random positions that the bot tries to find a free one.</summary>
    private const int TRIES = 5;
    /// <summary>Seconds between the end of a skill and the next action.</summary>
    private const float PAUSE_AFTER_SKILL = 0.3f;
    /// <summary>The number of callings that bots have, beginning with the first one in the tables.</summary>
    private const int CALLINGS = 2;
    /// <summary>The highest level of a bot.</summary>
    private const int MAX_LEVEL = 10;

    private static readonly string[] mNames =
    [
        "Ada", "Bren", "Cora", "Dov", "Elin", "Faro", "Gwen", "Hale", "Isla", "Joss", "Kesi", "Lorn", "Mira", "Nils",
        "Orla", "Pell", "Quill", "Rhea", "Sten", "Tova", "Una", "Vik", "Wyn", "Yara", "Zeph",
    ];
    private static readonly string[] mOrigins = ["Fells", "Mill", "Ferry", "Bridge", "Heath", "Tarn", "Pass", "Wood"];

    private readonly PathWalker mWalker;
    private Fighter? mTarget;
    /// <summary>The time at which the bot chooses its next action.</summary>
    private double mNextAction;

    private BotHero(World world, Role role) : base(null, world, role)
    {
        mWalker = new PathWalker(this);
        Position = FindPositionNear(world.StartPlace, PickEntity(world.StartPlace));
        Rest(MAX_REST_TIME * world.Random.NextSingle());
    }

    /// <summary>Creates the bot with this number.</summary>
    /// <param name="number">Decides the bot's name, its calling (the kind of hero) and its level.</param>
    public static BotHero Create(World world, int number) => new(world, new Role
    {
        Id = FIRST_ID + number,
        Name = $"{mNames[number % mNames.Length]} of {mOrigins[number / mNames.Length % mOrigins.Length]}",
        Prof = 1 + number % CALLINGS,
        Experience = Levels.GetStartExperience(1 + number % MAX_LEVEL),
    });

    public override void Step(float seconds)
    {
        if (!CanBeHit)
        {
            // Getting up has moved the hero to the shrine, so the old path is out of date.
            if (Defeat.TryGetUp())
                mWalker.Stop();
            return;
        }

        if (IsDisabled || Speed == 0)
            mWalker.Stop();
        if (IsDisabled)
            return;
        mWalker.Step(seconds);

        // If the bot stands inside another entity, it soon moves on.
        if (mTarget is null && !mWalker.IsWalking && !Spacing.IsFree(this, Place!, Position))
            mNextAction = Math.Min(mNextAction, World.Schedule.Now + Spacing.MAX_OVERLAP_TIME);
        if (World.Schedule.Now < mNextAction)
            return;
        if (mTarget is { CanBeHit: true })
            AttackTarget(mTarget);
        else if (!mWalker.IsWalking)
            ChooseAction();
    }

    private void AttackTarget(Fighter target)
    {
        Skill skill = Skills.All.First();
        if (GetHorizontalDistance(target.Position) > skill.AttackDistance)
        {
            mWalker.WalkTo(Spacing.FindStopPosition(this, target, skill.StopDistance), Speed);
            return;
        }
        mWalker.Stop();
        Attacks.UseSkill(this, skill, target);
        Rest(skill.Duration + PAUSE_AFTER_SKILL);
    }

    private void ChooseAction()
    {
        float random = World.Random.NextSingle();
        if (random < REST_PROBABILITY)
        {
            // The random number also decides how long the bot rests.
            Rest(MAX_REST_TIME * random / REST_PROBABILITY);
            return;
        }

        WorldEntity next = PickEntity(Place!);
        if (next is Monster { IsAtPeace: true, StolenItems.Count: 0 } monster && HasEnoughMonsters(Place!))
        {
            mTarget = monster;
            return;
        }
        mTarget = null;
        mWalker.WalkTo(FindPositionNear(Place!, next), Speed);
    }

    private WorldEntity PickEntity(Place place) => place.Entities.ElementAt(World.Random.Next(place.Entities.Count()));

    private Vector3 FindPositionNear(Place place, WorldEntity entity)
    {
        Vector3 position = PickPositionNear(place, entity);
        for (int tries = 1; tries < TRIES && !Spacing.IsFree(this, place, position); tries++)
            position = PickPositionNear(place, entity);
        return position;
    }

    private Vector3 PickPositionNear(Place place, WorldEntity entity)
    {
        float angle = World.Random.NextSingle() * MathF.Tau;
        return place.Ground.FindNearest(entity.Position + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * STOP_DISTANCE);
    }

    /// <summary>
    /// Returns whether more than half of the place's monsters are at peace. Bots leave the other half to the players.
    /// </summary>
    private static bool HasEnoughMonsters(Place place)
    {
        Monster[] monsters = [.. place.Entities.OfType<Monster>()];
        return monsters.Count(monster => monster.IsAtPeace) > monsters.Length / 2;
    }

    private void Rest(float seconds) => mNextAction = World.Schedule.Now + seconds;
}
