/*
 * Creates figures with the hero's model at random places around him, and switches the look or
 * visibility of him and them together. AddRoles requests the figures and queues their places.
 * Settle then moves each one whose object exists, and must be called again while some are still
 * loading. Models to hide are found by the name of their parent object, and the hero's own
 * renderers, collected just before, are left out. ChangeModel leaves a timer pending, which End
 * removes.
 */
using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Entity;
using Kestrun.Game;
using EffectType = Kestrun.Com.KxMaterial.EffectType;

namespace Kestrun.Test;

/// <summary>The hero, and figures around him that only look like him. Everybody else is hidden.</summary>
public sealed class HeroFigures
{
    private const string MODELS = "Models", ROLES = "TestRoles";
    /// <summary>Milliseconds in which another model comes.</summary>
    private const int LOADING = 200;
    private const float AROUND = 10;

    private readonly BaseEntity mHero;
    /// <summary>
    /// The position in this array is the number that ChangeLook takes, and LookNames has the same
    /// order. Values go to SetMaterialEffect unchanged, so their order and types matter.
    /// </summary>
    private readonly (string Name, int Type, object?[] Values)[] mLooks;
    private readonly List<Renderer> mHeroRenderers = [];
    /// <summary>Those of the figures that are hidden, to be shown again.</summary>
    private readonly List<Renderer> mTestRolesRenderers = [];
    /// <summary>
    /// Ids stay here after a figure has settled, because ChangeLook and the next AddRoles need
    /// them.
    /// </summary>
    private readonly List<long> mTestRoles = [];
    /// <summary>Where those will stand whose model hasn't come yet.</summary>
    private readonly List<(long Id, Vector3 Place)> mComing = [];
    private uint mTimer;

    public HeroFigures(BaseEntity hero, Texture? mirrored)
    {
        mHero = hero;
        mLooks =
        [
            ("Texture", EffectType.Texture, []),
            ("KxCharacter", EffectType.KxCharacter, []),
            ("KxPlayer", EffectType.KxPlayer, []),
            ("KxPlayerXray", EffectType.Xray, [new Color(0.05f, 0.82f, 0.93f, 0.5f), 2f, 10f, false, true]),
            ("KxPlayerUI", EffectType.UIPlayer, [0.5f, 60f, 0.5f]),
            ("KxPlayerUltimate", EffectType.KxPlayerUltimate,
                [mirrored, new Color(1, 1, 1, 0.25f), 0.2f, new Color(0.75f, 1, 0, 0.5f), 25f, 0.5f, new Color(1, 1, 1, 0.5f), 20f, 0.28f]),
        ];
        hero.transform!.SetParent(new SceneObject("Hero").Transform);
        HideModelRoles();
    }

    public string[] LookNames => [.. mLooks.Select(look => look.Name)];

    public void Show(bool isShown)
    {
        UpdateHeroRenderers();
        foreach (Renderer renderer in mHeroRenderers)
            renderer.Enabled = isShown;
        if (isShown)
            ShowAgain(mTestRolesRenderers);
        else
            Hide(ROLES, mTestRolesRenderers);
    }

    public void ChangeModel(int model)
    {
        GlobalContext.sceneManager.GetHeroData()?.outlook.curModel = model;
        // Hides what is there now. The timer repeats this after LOADING, when the hero's new
        // renderers have to be collected again.
        HideModelRoles();
        // Drops the timer of an earlier change, so that quick changes leave only the last one
        // pending.
        TimerManager.Instance.RemoveTimer(mTimer);
        mTimer = TimerManager.Instance.AddTimer(LOADING, 0, HideModelRoles);
    }

    public void ChangeLook(int look)
    {
        ChangeLook(mHero, look);
        foreach (long id in mTestRoles)
        {
            if (GlobalContext.sceneManager.GetObjectById<BaseEntity>(id) is { } role)
                ChangeLook(role, look);
        }
    }

    /// <summary>So many in place of those who are there.</summary>
    public void AddRoles(int count)
    {
        foreach (long id in mTestRoles)
            GlobalContext.sceneManager.RemoveEntity(id);
        mTestRoles.Clear();
        mComing.Clear();
        // Without hero data the old figures are already gone and no new ones are created.
        if (GlobalContext.sceneManager.GetHeroData() is not { } hero)
            return;
        for (int i = 0; i < count; i++)
        {
            (float sin, float cos) = MathF.SinCos(Random.Shared.NextSingle() * MathF.Tau);
            // The square root spreads the figures evenly over the area. A random 0.25 gives a
            // distance of 5, so a quarter of them fall within half the radius, which is a quarter
            // of the circle.
            float away = AROUND * MathF.Sqrt(Random.Shared.NextSingle());
            long id = KxLuaWrapper.CreateNewOutlookEntity(hero.modelData.modelId, null, 0);
            mTestRoles.Add(id);
            mComing.Add((id, mHero.position + new Vector3(cos * away, 0, sin * away)));
        }
        Settle();
    }

    /// <summary>Puts those in their places whose models have come.</summary>
    public void Settle()
    {
        // Runs backwards, because RemoveAt moves the later entries down and a forward loop would
        // skip one.
        for (int i = mComing.Count - 1; i >= 0; i--)
        {
            SceneObject? role = KxLuaWrapper.GetOutlookEntityObj(mComing[i].Id);
            if (role == null)
                continue;
            role.Transform.Position = mComing[i].Place;
            CommonHelper.SetGOLayer(role.Transform, Layers.IndexOf("Entity"));
            SceneObject? group = SceneObject.Find(ROLES);
            // The common parent lets Hide find the figures by name. It is created when the first
            // one settles.
            role.Transform.SetParent((group != null ? group : new SceneObject(ROLES)).Transform);
            mComing.RemoveAt(i);
        }
    }

    public void End() => TimerManager.Instance.RemoveTimer(mTimer);

    private void ChangeLook(BaseEntity entity, int look) => entity.SetMaterialEffect(mLooks[look].Type, mLooks[look].Values);

    private void UpdateHeroRenderers()
    {
        mHeroRenderers.Clear();
        mHero.transform.OrNull()?.SceneObject.GetInChildren(mHeroRenderers);
    }

    /// <summary>Not the hero himself, whose model may be a new one.</summary>
    private void HideModelRoles()
    {
        UpdateHeroRenderers();
        // The list is thrown away, so Show doesn't bring these models back.
        Hide(MODELS, []);
    }

    private void Hide(string root, List<Renderer> hidden)
    {
        hidden.Clear();
        SceneObject? group = SceneObject.Find(root);
        if (group == null)
            return;
        group.GetInChildren(hidden);
        // Keeps only what was visible, so that ShowAgain doesn't enable renderers that were
        // already off.
        hidden.RemoveAll(renderer => !renderer.Enabled || mHeroRenderers.Contains(renderer));
        hidden.ForEach(renderer => renderer.Enabled = false);
    }

    private static void ShowAgain(List<Renderer> hidden)
    {
        foreach (Renderer renderer in hidden)
        {
            // AddRoles can remove figures while their renderers are still in this list.
            if (renderer != null)
                renderer.Enabled = true;
        }
    }
}
