using System.Text;
using System.Text.RegularExpressions;
using Xunit;

namespace Engine.Tests.Objects;

/// <summary>
/// A crowd of behaviours that switch, move, create and destroy one another at random from within their hooks, and the
/// rules that must hold for each of them all the same.
/// </summary>
internal sealed partial class Chaos
{
    private const int MOST_OBJECTS = 40;

    private readonly Random mRandom;
    private readonly int mSeed;
    private readonly List<Actor> mActors = [];
    private int mDepth;
    private bool mIsOver;

    public Chaos(int seed)
    {
        mSeed = seed;
        mRandom = new Random(seed);
        for (int i = 0; i < 12; i++)
            Create();
    }

    /// <summary>Notes who must get their frame: those that nobody touches until then.</summary>
    public void BeginFrame()
    {
        foreach (Actor actor in mActors)
        {
            actor.Frames = 0;
            actor.WasOnThroughout = actor.HasStartedBefore && actor.IsOnNow;
        }
    }

    public void CheckFrame()
    {
        foreach (Actor actor in mActors)
        {
            if (actor.Frames > 1)
                Fail(actor, "ran twice in a frame");
            if (actor.WasOnThroughout && actor.Frames == 0)
                Fail(actor, "missed its frame");
        }
    }

    public void End()
    {
        mIsOver = true;
        foreach (Actor actor in mActors.ToArray())
            if (actor != null)
                EngineObject.Destroy(actor.SceneObject);
    }

    public void CheckLives()
    {
        foreach (Actor actor in mActors)
            if (!Life().IsMatch(actor.Life.ToString()))
                Fail(actor, "lived out of order");
    }

    // created, then enabled and disabled in turn with one start and frames only while enabled, then destroyed
    [GeneratedRegex("^C(ED)*(E(S[FL]*)?D)?(E[FL]*D)*X$")]
    private static partial Regex Life();

    private void Fail(Actor actor, string problem) =>
        Assert.Fail($"seed {mSeed}: actor {mActors.IndexOf(actor)} {problem}: {actor.Life}");

    private void Create()
    {
        if (mActors.Count >= MOST_OBJECTS)
            return;
        var thing = new SceneObject("actor");
        if (mRandom.Next(3) == 0)
            thing.SetActive(false);
        if (Pick().OrNull() is { } parent)
            thing.Transform.SetParent(parent.Transform);
        Actor.Next = this;
        thing.AddComponent<Actor>();
    }

    private Actor? Pick() => mActors.Count == 0 ? null : mActors[mRandom.Next(mActors.Count)];

    private void Act()
    {
        // Nested hooks act too, but not for ever.
        if (mIsOver || mDepth > 3 || mRandom.Next(4) != 0)
            return;
        Actor? target = Pick();
        if (ReferenceEquals(target, null))
            return;
        mDepth++;
        switch (mRandom.Next(9))
        {
            case 0 or 1: target.SceneObject.SetActive(mRandom.Next(3) > 0); break;
            case 2 or 3: target.Enabled = mRandom.Next(3) > 0; break;
            case 4: Create(); break;
            case 5: EngineObject.Destroy(mRandom.Next(2) == 0 ? target : target.SceneObject); break;
            case 6: EngineObject.DestroyNow(mRandom.Next(2) == 0 ? target : target.SceneObject); break;
            default:
                Actor? parent = Pick();
                if (parent != null && !parent.Transform.IsChildOf(target.Transform))
                    target.Transform.SetParent(parent.Transform);
                break;
        }
        mDepth--;
    }

    private sealed class Actor : Behaviour
    {
        private Chaos mChaos = null!;

        /// <summary>To whom the next one belongs: its creation hook runs before anybody could tell it.</summary>
        public static Chaos Next { get; set; } = null!;

        public StringBuilder Life { get; } = new();
        public int Frames { get; set; }
        public bool WasOnThroughout { get; set; }
        public bool HasStartedBefore { get; private set; }
        public bool IsOnNow { get; private set; }

        protected internal override void OnCreated()
        {
            mChaos = Next;
            mChaos.mActors.Add(this);
            Note('C');
        }

        protected internal override void OnEnabled()
        {
            IsOnNow = true;
            Note('E');
        }

        protected internal override void OnStart()
        {
            HasStartedBefore = true;
            Note('S');
        }

        protected internal override void OnFrame()
        {
            Frames++;
            Note('F');
        }

        protected internal override void OnLate() => Note('L');

        protected internal override void OnDisabled()
        {
            IsOnNow = WasOnThroughout = false;
            Note('D');
        }

        protected internal override void OnDestroyed() => Note('X');

        private void Note(char hook)
        {
            Life.Append(hook);
            mChaos.Act();
            // Destroyed ones don't get frames any more, though their last hooks come later.
            foreach (Actor actor in mChaos.mActors)
                if (actor == null)
                    actor!.WasOnThroughout = false;
        }
    }
}
