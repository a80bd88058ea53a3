using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun.Journeys;

/// <summary>
/// Plays a fight by keys: attacks all the time, and leaves the areas on the ground that glow red before a monster hits them.
/// </summary>
/// <param name="skills">The skill keys, pressed one after another.</param>
/// <param name="caution">The share of the warnings to which the player reacts, from 0 to 1.</param>
/// <param name="rolls">True if the player rolls out of the areas, false if the hero only runs.</param>
internal sealed class SimulatedFighter(Key[] skills, float caution = 0, bool rolls = false, int seed = 1)
{
    /// <summary>Frames that a player needs to react to a warning.</summary>
    private const int REACTION_TIME = 14;
    /// <summary>Frames between two presses of a key.</summary>
    private const int KEY_INTERVAL = 8;

    /// <summary>
    /// The glowing areas: the name of the effect, and whether a position is in the area. The position is seen from the effect: X to the
    /// right and Y ahead, in metres.
    /// </summary>
    private static readonly (string Name, Func<Vector2, bool> Contains)[] mWarnings =
    [
        ("warning_place", position => position.Length() < 2.8f),
        ("warning_lane", position => Math.Abs(position.X) < 2 && position.Y is > 0 and < 12),
        ("warning_around", position => position.Length() < 5.2f),
        ("warning_ram", position => Math.Abs(position.X) < 1.2f && position.Y is > -0.5f and < 2.6f),
        ("warning_gust", position => Math.Abs(position.X) < 1.2f && position.Y is > 0 and < 11),
        ("warning_gust_on", position => Math.Abs(position.X) < 1.2f && position.Y is > 0 and < 11),
    ];

    private readonly Random mRandom = new(seed);
    private int mFrame;
    /// <summary>The number of frames for which the present warning has been visible.</summary>
    private int mWarningFrames;
    private bool mReactsToWarning;

    private static SceneManager Scene => GlobalContext.sceneManager;
    private static HeroEntity Hero => HeroControl.Hero;

    /// <summary>All four skills. The first one is used after each of the others.</summary>
    public static Key[] AllSkills { get; } = [Key.D1, Key.D2, Key.D1, Key.D3, Key.D1, Key.D4];

    private bool IsKeyTime => mFrame % KEY_INTERVAL == 0;

    /// <summary>Presses and releases keys. Called in each frame of the fight.</summary>
    public void Step()
    {
        mFrame++;
        DangerArea? danger = caution > 0 ? FindDangerArea() : null;
        mWarningFrames = danger is null ? 0 : mWarningFrames + 1;
        if (mWarningFrames == 1)
            mReactsToWarning = mRandom.NextSingle() < caution;
        if (danger is null || !mReactsToWarning || mWarningFrames < REACTION_TIME)
        {
            Run(Vector2.Zero);
            PressSkills(isAttacking: true);
            return;
        }

        PressSkills(isAttacking: false);
        Vector2 position = ToGround(Hero.position);
        bool isInDanger = danger.Contains(position);
        Run(isInDanger ? FindWayOut(position, danger) : Vector2.Zero);
        Input.Simulate.Press(Key.Space, down: rolls && isInDanger && IsKeyTime);
    }

    public void ReleaseKeys()
    {
        Run(Vector2.Zero);
        PressSkills(isAttacking: false);
        Input.Simulate.Press(Key.Space, down: false);
    }

    private void PressSkills(bool isAttacking)
    {
        Key nextSkill = skills[mFrame / KEY_INTERVAL % skills.Length];
        foreach (Key skill in skills)
            Input.Simulate.Press(skill, down: isAttacking && skill == nextSkill && IsKeyTime);
    }

    private static DangerArea? FindDangerArea()
    {
        foreach (var (name, contains) in mWarnings)
        {
            if (SceneObject.Find("EffectContainer/" + name).OrNull() is { ActiveInHierarchy: true } effect)
                return new(ToGround(effect.Transform.Position), GetDirection(effect.Transform.Forward), contains);
        }
        return null;
    }

    /// <summary>
    /// Returns the direction of the shortest way out of an area. In the hollow, the way stays in the chamber where the Old Cairn fights.
    /// </summary>
    private static Vector2 FindWayOut(Vector2 start, DangerArea danger)
    {
        const int HOLLOW = 5001;
        const float CHAMBER_RADIUS = 13;
        const float MAX_DISTANCE = 10;
        const int DIRECTIONS = 8;
        var chamberCenter = new Vector2(0, -4);
        bool isInHollow = Scene.GetSceneData().levelId == HOLLOW;
        IEnumerable<float> angles = Enumerable.Range(0, DIRECTIONS).Select(i => i * MathF.PI / 4);
        Vector2[] directions = [.. angles.Select(angle => new Vector2(MathF.Sin(angle), MathF.Cos(angle)))];
        for (float distance = 0.5f; distance < MAX_DISTANCE; distance += 0.5f)
        {
            foreach (Vector2 direction in directions)
            {
                Vector2 target = start + direction * distance;
                bool isAllowed = !isInHollow || Vector2.Distance(target, chamberCenter) < CHAMBER_RADIUS;
                if (isAllowed && !danger.Contains(target))
                    return direction;
            }
        }
        return Vector2.UnitY;
    }

    /// <summary>Runs in a direction by the movement keys, whose directions depend on the camera. Zero releases the keys.</summary>
    private static void Run(Vector2 direction)
    {
        // Between two keys, both are pressed.
        const float MIN_SHARE = 0.4f;
        Vector2 cameraDirection = GetDirection(Camera.Main!.Transform.Forward);
        float ahead = Vector2.Dot(direction, cameraDirection);
        float right = Vector2.Dot(direction, new(cameraDirection.Y, -cameraDirection.X));
        Input.Simulate.Press(Key.W, down: ahead > MIN_SHARE);
        Input.Simulate.Press(Key.S, down: ahead < -MIN_SHARE);
        Input.Simulate.Press(Key.D, down: right > MIN_SHARE);
        Input.Simulate.Press(Key.A, down: right < -MIN_SHARE);
    }

    private static Vector2 ToGround(Vector3 position) => new(position.X, position.Z);
    private static Vector2 GetDirection(Vector3 direction) => Vector2.Normalize(ToGround(direction));

    /// <summary>An area that a monster is about to hit.</summary>
    private sealed record DangerArea(Vector2 Center, Vector2 Ahead, Func<Vector2, bool> ContainsRelative)
    {
        public bool Contains(Vector2 position)
        {
            Vector2 right = new(Ahead.Y, -Ahead.X);
            Vector2 offset = position - Center;
            return ContainsRelative(new(Vector2.Dot(offset, right), Vector2.Dot(offset, Ahead)));
        }
    }
}
