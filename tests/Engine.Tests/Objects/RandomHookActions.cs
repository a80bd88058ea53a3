using System.Text;
using System.Text.RegularExpressions;
using Xunit;

namespace Engine.Tests.Objects;

/// <summary>
/// Behaviours that activate, move, create and destroy one another at random in their hooks. Checks that the hooks of
/// each behaviour still run in the right order.
/// </summary>
internal sealed partial class RandomHookActions
{
    private const int INITIAL_OBJECTS = 12;
    private const int MAX_OBJECTS = 40;
    /// <summary>An action can run hooks that act too. This limits how deeply such actions are nested.</summary>
    private const int MAX_DEPTH = 4;

    private readonly Random mRandom;
    private readonly int mSeed;
    private readonly List<Actor> mActors = [];
    private int mDepth;
    private bool mIsEnding;

    public RandomHookActions(int seed)
    {
        mSeed = seed;
        mRandom = new Random(seed);
        for (int i = 0; i < INITIAL_OBJECTS; i++)
            CreateActor();
    }

    /// <summary>
    /// Must be called before each frame. Marks the behaviours that must run in it unless another one disables them.
    /// </summary>
    public void BeginFrame()
    {
        foreach (Actor actor in mActors)
        {
            actor.FrameCount = 0;
            actor.MustRun = actor.HasRunStart && actor.IsRunning;
        }
    }

    /// <summary>Must be called after each frame.</summary>
    public void CheckFrame()
    {
        foreach (Actor actor in mActors)
        {
            if (actor.FrameCount > 1)
                Fail(actor, "ran twice in a frame");
            if (actor.MustRun && actor.FrameCount == 0)
                Fail(actor, "missed a frame");
        }
    }

    public void DestroyAll()
    {
        mIsEnding = true;
        foreach (Actor actor in mActors.ToArray())
            if (actor != null)
                EngineObject.Destroy(actor.SceneObject);
    }

    /// <summary>Checks the order of all hooks that have run. All behaviours must have been destroyed.</summary>
    public void CheckOrder()
    {
        foreach (Actor actor in mActors)
            if (!ValidOrder().IsMatch(actor.Hooks.ToString()))
                Fail(actor, "ran its hooks in a wrong order");
    }

    /// <summary>
    /// The letters stand for the hooks: Created, Enabled, Start, Frame, Late, Disabled and X for destroyed. A behaviour
    /// can be enabled and disabled several times before it starts. It starts once, and runs its frame hooks only while
    /// it is enabled.
    /// </summary>
    [GeneratedRegex("^C(ED)*(E(S[FL]*)?D)?(E[FL]*D)*X$")]
    private static partial Regex ValidOrder();

    private void Fail(Actor actor, string problem) =>
        Assert.Fail($"seed {mSeed}: behaviour {mActors.IndexOf(actor)} {problem}: {actor.Hooks}");

    private void CreateActor()
    {
        if (mActors.Count >= MAX_OBJECTS)
            return;
        var owner = new SceneObject("actor");
        if (mRandom.Next(3) == 0)
            owner.SetActive(false);
        Actor? parent = PickActor();
        if (parent != null)
            owner.Transform.SetParent(parent.Transform);
        Actor.NextOwner = this;
        owner.AddComponent<Actor>();
    }

    /// <summary>Returns a random behaviour, which may be destroyed; null if there is none yet.</summary>
    private Actor? PickActor() => mActors.Count == 0 ? null : mActors[mRandom.Next(mActors.Count)];

    /// <summary>Called in each hook. In one of four cases, does something to a random behaviour or its object.</summary>
    private void ActAtRandom()
    {
        if (mIsEnding || mDepth >= MAX_DEPTH || mRandom.Next(4) != 0)
            return;
        // The actions must also be safe for destroyed behaviours, so only test for a real null here.
        Actor? target = PickActor();
        if (ReferenceEquals(target, null))
            return;
        mDepth++;
        switch (mRandom.Next(9))
        {
            case 0 or 1: target.SceneObject.SetActive(mRandom.Next(3) > 0); break;
            case 2 or 3: target.Enabled = mRandom.Next(3) > 0; break;
            case 4: CreateActor(); break;
            case 5: EngineObject.Destroy(PickPart(target)); break;
            case 6: EngineObject.DestroyNow(PickPart(target)); break;
            default:
                Actor? parent = PickActor();
                if (parent != null && !parent.Transform.IsChildOf(target.Transform))
                    target.Transform.SetParent(parent.Transform);
                break;
        }
        mDepth--;
    }

    /// <summary>Returns either the behaviour or its whole object.</summary>
    private EngineObject PickPart(Actor actor) => mRandom.Next(2) == 0 ? actor : actor.SceneObject;

    private sealed class Actor : Behaviour
    {
        private RandomHookActions mOwner = null!;

        /// <summary>
        /// The owner of the next behaviour. It must be set before the behaviour is created, because the creation hook
        /// already needs it.
        /// </summary>
        public static RandomHookActions NextOwner { get; set; } = null!;

        /// <summary>A letter for each hook that has run; see <see cref="ValidOrder"/>.</summary>
        public StringBuilder Hooks { get; } = new();
        /// <summary>How often the frame hook has run in the current frame.</summary>
        public int FrameCount { get; set; }
        /// <summary>True if the frame hook must run in the current frame.</summary>
        public bool MustRun { get; set; }
        public bool HasRunStart { get; private set; }
        public bool IsRunning { get; private set; }

        protected internal override void OnCreated()
        {
            mOwner = NextOwner;
            mOwner.mActors.Add(this);
            Record('C');
        }

        protected internal override void OnEnabled()
        {
            IsRunning = true;
            Record('E');
        }

        protected internal override void OnStart()
        {
            HasRunStart = true;
            Record('S');
        }

        protected internal override void OnFrame()
        {
            FrameCount++;
            Record('F');
        }

        protected internal override void OnLate() => Record('L');

        protected internal override void OnDisabled()
        {
            IsRunning = MustRun = false;
            Record('D');
        }

        protected internal override void OnDestroyed() => Record('X');

        private void Record(char hook)
        {
            Hooks.Append(hook);
            mOwner.ActAtRandom();
            // A destroyed behaviour doesn't run in this frame any more, although its last hooks run only at the end.
            foreach (Actor actor in mOwner.mActors)
                if (actor == null)
                    actor!.MustRun = false;
        }
    }
}
