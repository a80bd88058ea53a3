using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Test;

/// <summary>
/// What each shader costs on a beast's skin, in "shader.csv". Its values: how many beasts, for how many seconds, their row in
/// the table "monster", and the shader's name; without one each that is loaded.
/// </summary>
public sealed class TestShaderCase : CostCase
{
    private const string LOG_FILE = "shader.csv";

    private readonly Queue<Shader> mShaders = [];
    private readonly List<SceneObject> mBeasts = [];
    private SceneObject? mTemplate;
    /// <summary>As the last material had them that took a shader.</summary>
    private int mPassCount;

    protected override bool HasMore => mShaders.Count > 0;

    public override void Enter(string[] param)
    {
        base.Enter(param);
        int monster = ToInt(param, 2);
        string name = param.ElementAtOrDefault(3) ?? "";
        // Whether or not somebody has needed it by now.
        Shader[] shaders = [.. ResMgr.Instance.LoadAllResources<Shader>().Where(shader => name == "" || shader.Name == name)];
        if (shaders.Length == 0)
            throw new FormatException($"there is no shader \"{name}\"");
        if (ConfigHelper.GetConfig<MonsterConfig>(ResourceDefine.MonsterCfg, monster) is { } row &&
            ConfigHelper.GetConfig<ModelConfig>(ResourceDefine.ModelCfg, row.modelId) is { modelPath: { } path })
            mTemplate = ResourceHelper.LoadGoInstance(path);
        if (mTemplate != null)
        {
            mTemplate.SetActive(false);
            foreach (Shader shader in shaders)
                mShaders.Enqueue(shader);
        }
        WriteLine(LOG_FILE, "Path", "PassCount", "Time(ms)", "DarwCall", "Score");
    }

    public override void Exit()
    {
        base.Exit();
        mShaders.Clear();
        EngineObject.Destroy(mTemplate);
        mTemplate = null;
        Assets.FreeUnreferenced();
    }

    protected override void CreateNext()
    {
        Shader shader = mShaders.Dequeue();
        mCurPath = shader.Name;
        List<Renderer> skins = [];
        for (int i = 0; i < CREATE_COUNT; i++)
        {
            SceneObject beast = SceneObject.Copy(mTemplate!);
            mBeasts.Add(beast);
            GlobalContext.AssignModelRoot(beast.Transform);
            beast.Transform.Position = ChoosePlace();
            beast.SetActive(true);
            beast.GetInChildren(skins);
            skins.ForEach(skin => Paint(skin, shader));
            skins.Clear();
        }
    }

    protected override void RemoveAll()
    {
        mBeasts.ForEach(beast => EngineObject.Destroy(beast));
        mBeasts.Clear();
    }

    /// <summary>Nobody counts what is drawn; the column stays for those who read these tables.</summary>
    protected override void Report(int time)
    {
        if (mCurPath != "")
            WriteLine(LOG_FILE, mCurPath, mPassCount, time, 0, 5 * mPassCount + time);
        mCurPath = "";
    }

    private void Paint(Renderer skin, Shader shader)
    {
        if (skin.SceneObject.Tag != KxMaterial.RENDER_TAG)
            return;
        foreach (Material? material in skin.Materials)
        {
            if (material == null)
                continue;
            material.Shader = shader;
            mPassCount = material.PassCount;
        }
    }
}
