using System.Numerics;
using Engine;
using Kestrun.Com;
using Kestrun.Entity;
using Kestrun.Game;
using EffectType = Kestrun.Com.KxMaterial.EffectType;

namespace Kestrun.Test;

/// <summary>Manages copies of the hero, which have the same model but do nothing, and hides all other entities.</summary>
public sealed class HeroCopies
{
    private const string MODELS = "Models", ROLES = "TestRoles";
    /// <summary>The time in milliseconds in which a new model of the hero is normally loaded.</summary>
    private const int MODEL_LOAD_TIME = 200;
    private const float RADIUS = 10;

    private readonly BaseEntity mHero;
    /// <summary>
    /// The looks that can be chosen: a name, one of <see cref="KxMaterial.EffectType"/>, and the parameters that are described
    /// there.
    /// </summary>
    private readonly (string Name, int Type, object?[] Values)[] mShaders;
    private readonly List<Renderer> mHeroRenderers = [];
    /// <summary>The renderers of the copies that are hidden at the moment, so that they can be shown again.</summary>
    private readonly List<Renderer> mTestRolesRenderers = [];
    private readonly List<long> mTestRoles = [];
    /// <summary>The copies whose models are still loading, and their future positions.</summary>
    private readonly List<(long Id, Vector3 Position)> mLoadingCopies = [];
    private uint mTimer;

    public HeroCopies(BaseEntity hero, Texture? reflection)
    {
        mHero = hero;
        mShaders =
        [
            ("Texture", EffectType.Texture, []),
            ("KxCharacter", EffectType.KxCharacter, []),
            ("KxPlayer", EffectType.KxPlayer, []),
            ("KxPlayerXray", EffectType.Xray, [new Color(0.05f, 0.82f, 0.93f, 0.5f), 2f, 10f, false, true]),
            ("KxPlayerUI", EffectType.UIPlayer, [0.5f, 60f, 0.5f]),
            ("KxPlayerUltimate", EffectType.KxPlayerUltimate,
                [
                    reflection, new Color(1, 1, 1, 0.25f), 0.2f, new Color(0.75f, 1, 0, 0.5f), 25f, 0.5f,
                    new Color(1, 1, 1, 0.5f), 20f, 0.28f,
                ]),
        ];
        hero.transform!.SetParent(new SceneObject("Hero").Transform);
        HideModelRoles();
    }

    public string[] ShaderNames => [.. mShaders.Select(shader => shader.Name)];

    public void Show(bool isShown)
    {
        UpdateHeroRenderers();
        foreach (Renderer renderer in mHeroRenderers)
            renderer.Enabled = isShown;
        // HideRenderers stores what it hides in the list, so that ShowRenderers can show it again.
        if (isShown)
            ShowRenderers(mTestRolesRenderers);
        else
            HideRenderers(ROLES, mTestRolesRenderers);
    }

    public void ChangeModel(int model)
    {
        GlobalContext.sceneManager.GetHeroData()?.outlook.curModel = model;
        HideModelRoles();
        TimerManager.Instance.RemoveTimer(mTimer);
        mTimer = TimerManager.Instance.AddTimer(MODEL_LOAD_TIME, interval: 0, HideModelRoles);
    }

    public void ChangeShader(int shader)
    {
        ChangeShader(mHero, shader);
        foreach (long id in mTestRoles)
        {
            if (GlobalContext.sceneManager.GetObjectById<BaseEntity>(id) is { } role)
                ChangeShader(role, shader);
        }
    }

    /// <summary>Replaces the existing copies by <paramref name="count"/> new ones.</summary>
    public void AddRoles(int count)
    {
        foreach (long id in mTestRoles)
            GlobalContext.sceneManager.RemoveEntity(id);
        mTestRoles.Clear();
        mLoadingCopies.Clear();
        if (GlobalContext.sceneManager.GetHeroData() is not { } hero)
            return;

        for (int i = 0; i < count; i++)
        {
            (float sin, float cos) = MathF.SinCos(Random.Shared.NextSingle() * MathF.Tau);
            // The square root distributes the copies evenly over the circle. Without it, most of them would be near the
            // hero.
            float distance = RADIUS * MathF.Sqrt(Random.Shared.NextSingle());
            long id = KxLuaWrapper.CreateNewOutlookEntity(hero.modelData.modelId, magicalTable: null, outlookEntityId: 0);
            mTestRoles.Add(id);
            mLoadingCopies.Add((id, mHero.position + new Vector3(cos * distance, 0, sin * distance)));
        }
        PlaceLoadedCopies();
    }

    /// <summary>Places the copies whose models have been loaded.</summary>
    public void PlaceLoadedCopies()
    {
        for (int i = mLoadingCopies.Count - 1; i >= 0; i--)
        {
            SceneObject? role = KxLuaWrapper.GetOutlookEntityObj(mLoadingCopies[i].Id);
            if (role == null)
                continue;
            role.Transform.Position = mLoadingCopies[i].Position;
            CommonHelper.SetGOLayer(role.Transform, Layers.IndexOf("Entity"));
            SceneObject? group = SceneObject.Find(ROLES);
            if (group == null)
                group = new SceneObject(ROLES);
            role.Transform.SetParent(group.Transform);
            mLoadingCopies.RemoveAt(i);
        }
    }

    public void StopTimer() => TimerManager.Instance.RemoveTimer(mTimer);

    private void ChangeShader(BaseEntity entity, int shader) =>
        entity.SetMaterialEffect(mShaders[shader].Type, mShaders[shader].Values);

    private void UpdateHeroRenderers()
    {
        mHeroRenderers.Clear();
        mHero.transform.OrNull()?.SceneObject.GetInChildren(mHeroRenderers);
    }

    /// <summary>
    /// Hides all models except the hero's. The method finds the hero's renderers again each time, because the hero may
    /// have a new model.
    /// </summary>
    private void HideModelRoles()
    {
        UpdateHeroRenderers();
        HideRenderers(MODELS, []);
    }

    /// <summary>Hides the renderers below an object, except the hero's.</summary>
    /// <param name="hidden">Receives the renderers that were visible before.</param>
    private void HideRenderers(string root, List<Renderer> hidden)
    {
        hidden.Clear();
        SceneObject? group = SceneObject.Find(root);
        if (group == null)
            return;
        group.GetInChildren(hidden);
        hidden.RemoveAll(renderer => !renderer.Enabled || mHeroRenderers.Contains(renderer));
        hidden.ForEach(renderer => renderer.Enabled = false);
    }

    private static void ShowRenderers(List<Renderer> hidden)
    {
        foreach (Renderer renderer in hidden)
        {
            if (renderer != null)
                renderer.Enabled = true;
        }
    }
}
