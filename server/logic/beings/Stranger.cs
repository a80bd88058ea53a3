using System.Numerics;

namespace Kestrun.Server;

/// <summary>
/// A hero whom the server plays itself, so that the valley is a lively place: he strolls from one to another, fights
/// beasts, and rests a while.
/// </summary>
internal sealed class Stranger : Hero
{
    private const long FIRST_ID = 100_000;
    /// <summary>How often he rests instead of doing something, and how many seconds at most.</summary>
    private const float RESTS = 0.5f;
    private const float LONGEST_REST = 12;
    /// <summary>Metres that he keeps from whomever he goes to.</summary>
    private const float AROUND = 5;
    /// <summary>Places at which he looks for room.</summary>
    private const int TRIES = 5;

    private static readonly string[] mNames =
    [
        "Ada", "Bren", "Cora", "Dov", "Elin", "Faro", "Gwen", "Hale", "Isla", "Joss", "Kesi", "Lorn", "Mira", "Nils",
        "Orla", "Pell", "Quill", "Rhea", "Sten", "Tova", "Una", "Vik", "Wyn", "Yara", "Zeph",
    ];
    private static readonly string[] mOrigins = ["Fells", "Mill", "Ferry", "Bridge", "Heath", "Tarn", "Pass", "Wood"];

    private readonly Walk mWalk;
    private Fighter? mPrey;
    private double mRested;

    private Stranger(World world, Role role) : base(null, world, role)
    {
        mWalk = new Walk(this);
        Position = Near(world.Home, Pick(world.Home));
        Rest(LONGEST_REST * world.Random.NextSingle());
    }

    /// <param name="number">Each has another name and calling.</param>
    public static Stranger Invite(World world, int number) => new(world, new Role
    {
        Id = FIRST_ID + number,
        Name = $"{mNames[number % mNames.Length]} of {mOrigins[number / mNames.Length % mOrigins.Length]}",
        Prof = 1 + number % 2,
        Experience = Levels.BoundOf(1 + number % 10),
    });

    public override void Step(float seconds)
    {
        if (!IsTarget)
        {
            // His old way doesn't begin at the shrine.
            if (Defeat.GetUp())
                mWalk.Stop();
            return;
        }
        if (IsStill || Speed == 0)
            mWalk.Stop();
        if (IsStill)
            return;
        mWalk.Step(seconds);
        if (mPrey is null && !mWalk.IsGoing && !Room.IsFree(this, Place!, Position))
            mRested = Math.Min(mRested, World.Schedule.Now + Room.PATIENCE);
        if (World.Schedule.Now < mRested)
            return;
        if (mPrey is { IsTarget: true })
            Hunt(mPrey);
        else if (!mWalk.IsGoing)
            Decide();
    }

    private void Hunt(Fighter prey)
    {
        Skill skill = Skills.All.First();
        if (DistanceTo(prey.Position) > skill.Near)
        {
            mWalk.To(Room.Before(this, prey, skill.Close), Speed);
            return;
        }
        mWalk.Stop();
        Blows.Use(this, skill, prey);
        Rest(skill.Length + 0.3f);
    }

    private void Decide()
    {
        float luck = World.Random.NextSingle();
        if (luck < RESTS)
        {
            Rest(LONGEST_REST * luck / RESTS);
            return;
        }
        Being next = Pick(Place!);
        mPrey = next is Beast { IsAtPeace: true, Loot.Count: 0 } beast && IsPlentiful(Place!) ? beast : null;
        if (mPrey is null)
            mWalk.To(Near(Place!, next), Speed);
    }

    private Being Pick(Place place) => place.Beings.ElementAt(World.Random.Next(place.Beings.Count()));

    private Vector3 Near(Place place, Being being)
    {
        Vector3 spot = being.Position;
        for (int i = 0; i < TRIES && (i == 0 || !Room.IsFree(this, place, spot)); i++)
        {
            float angle = World.Random.NextSingle() * MathF.Tau;
            spot = place.Ground.FindNearest(being.Position + new Vector3(MathF.Sin(angle), 0, MathF.Cos(angle)) * AROUND);
        }
        return spot;
    }

    /// <summary>Half of the beasts are left to the players.</summary>
    private static bool IsPlentiful(Place place)
    {
        Beast[] beasts = [.. place.Beings.OfType<Beast>()];
        return beasts.Count(beast => beast.IsAtPeace) > beasts.Length / 2;
    }

    private void Rest(float seconds) => mRested = World.Schedule.Now + seconds;
}
