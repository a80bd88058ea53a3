using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// A player in a fight, by keys. He strikes, and as well as he can he leaves the places where the ground glows red.
/// </summary>
/// <param name="skills">The keys that he presses, one after another.</param>
/// <param name="heeds">Which part of what is told ahead he takes heed of.</param>
/// <param name="rolls">Otherwise he only runs out of it.</param>
internal sealed class SimulatedFighter(Key[] skills, float heeds = 0, bool rolls = false, int seed = 1)
{
    /// <summary>Frames until he has seen a warning, and between two presses of a key.</summary>
    private const int NOTICE = 14, PRESS = 8;

    /// <summary>What glows on the ground, and whether it reaches somewhere: metres to its side and ahead.</summary>
    private static readonly (string Name, Func<Vector2, bool> Reaches)[] mWarnings =
    [
        ("warning_place", place => place.Length() < 2.8f),
        ("warning_lane", place => Math.Abs(place.X) < 2 && place.Y is > 0 and < 12),
        ("warning_around", place => place.Length() < 5.2f),
        ("warning_ram", place => Math.Abs(place.X) < 1.2f && place.Y is > -0.5f and < 2.6f),
        ("warning_gust", place => Math.Abs(place.X) < 1.2f && place.Y is > 0 and < 11),
        ("warning_gust_on", place => Math.Abs(place.X) < 1.2f && place.Y is > 0 and < 11),
    ];

    private readonly Random mDice = new(seed);
    private int mFrame, mSeen;
    private bool mHeeds;

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroEntity Hero => HeroControl.Hero;

    public static Key[] AllSkills { get; } = [Key.D1, Key.D2, Key.D1, Key.D3, Key.D1, Key.D4];

    /// <summary>Each frame of the fight.</summary>
    public void Step()
    {
        mFrame++;
        (Vector2 Middle, Vector2 Ahead, Func<Vector2, bool> Reaches)? danger = heeds > 0 ? FindDanger() : null;
        mSeen = danger is null ? 0 : mSeen + 1;
        if (mSeen == 1)
            mHeeds = mDice.NextSingle() < heeds;
        if (danger is not var (middle, ahead, reaches) || !mHeeds || mSeen < NOTICE)
        {
            Run(Vector2.Zero);
            Strike(isOn: true);
            return;
        }
        Strike(isOn: false);
        Vector2 here = new(Hero.position.X, Hero.position.Z);
        bool IsHit(Vector2 place) => reaches(new(Vector2.Dot(place - middle, new(ahead.Y, -ahead.X)), Vector2.Dot(place - middle, ahead)));
        bool isLeaving = IsHit(here);
        Run(isLeaving ? WayOut(here, IsHit) : Vector2.Zero);
        Input.Simulate.Press(Key.Space, down: rolls && isLeaving && mFrame % PRESS == 0);
    }

    /// <summary>He lets go of all keys.</summary>
    public void ReleaseKeys()
    {
        Run(Vector2.Zero);
        Strike(isOn: false);
        Input.Simulate.Press(Key.Space, down: false);
    }

    private void Strike(bool isOn)
    {
        Key key = skills[mFrame / PRESS % skills.Length];
        foreach (Key skill in skills)
            Input.Simulate.Press(skill, down: isOn && skill == key && mFrame % PRESS == 0);
    }

    private static (Vector2 Middle, Vector2 Ahead, Func<Vector2, bool> Reaches)? FindDanger()
    {
        foreach (var (name, reaches) in mWarnings)
        {
            if (SceneObject.Find("EffectContainer/" + name).OrNull() is { ActiveInHierarchy: true } light)
                return (Flat(light.Transform.Position), Direction(light.Transform.Forward), reaches);
        }
        return null;
    }

    /// <summary>The shortest one, within the chamber where the Old Cairn lives.</summary>
    private static Vector2 WayOut(Vector2 here, Func<Vector2, bool> isHit)
    {
        const int HOLLOW = 5001;
        var chamber = new Vector2(0, -4);
        bool isInside = Scene.GetSceneData().levelId == HOLLOW;
        IEnumerable<float> turns = Enumerable.Range(0, 8).Select(way => way * MathF.PI / 4);
        Vector2[] ways = [.. turns.Select(turn => new Vector2(MathF.Sin(turn), MathF.Cos(turn)))];
        for (float away = 0.5f; away < 10; away += 0.5f)
        {
            foreach (Vector2 way in ways)
            {
                Vector2 there = here + way * away;
                if (!isHit(there) && (!isInside || Vector2.Distance(there, chamber) < 13))
                    return way;
            }
        }
        return Vector2.UnitY;
    }

    /// <summary>By the keys for the directions that the player sees.</summary>
    private static void Run(Vector2 way)
    {
        Vector2 up = Direction(Camera.Main!.Transform.Forward);
        float ahead = Vector2.Dot(way, up), right = Vector2.Dot(way, new(up.Y, -up.X));
        Input.Simulate.Press(Key.W, down: ahead > 0.4f);
        Input.Simulate.Press(Key.S, down: ahead < -0.4f);
        Input.Simulate.Press(Key.D, down: right > 0.4f);
        Input.Simulate.Press(Key.A, down: right < -0.4f);
    }

    private static Vector2 Flat(Vector3 place) => new(place.X, place.Z);
    private static Vector2 Direction(Vector3 way) => Vector2.Normalize(Flat(way));
}
