using Engine;
using Kestrun.Com;
using Kestrun.Config;
using Kestrun.Game;

namespace Kestrun.Test;

/// <summary>
/// Measures the cost of shaders on monsters, and writes it to "shader.csv". Parameters: the number of monsters, the
/// seconds for each measurement, the monsters' row in the table "monster", and the name of a single shader. Without a
/// name, all shaders are measured.
/// </summary>
public sealed class TestShaderCase : CostCase
{
    private const string LOG_FILE = "shader.csv";

    private readonly Queue<Shader> mShaders = [];
    private readonly List<SceneObject> mMonsters = [];
    private SceneObject? mTemplate;
    /// <summary>The number of passes in the last material that has received the current shader.</summary>
    private int mPassCount;

    protected override bool HasMoreKinds => mShaders.Count > 0;

    public override void Enter(string[] param)
    {
        base.Enter(param);
        int monster = ParseInt(param, 2);
        string name = param.ElementAtOrDefault(3) ?? "";
        // Load all shaders, because those that haven't been used yet aren't in memory.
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

    protected override void CreateNextMeasuredObjects()
    {
        Shader shader = mShaders.Dequeue();
        mCurPath = shader.Name;
        List<Renderer> skins = [];
        for (int i = 0; i < CREATE_COUNT; i++)
        {
            SceneObject monster = SceneObject.Copy(mTemplate!);
            mMonsters.Add(monster);
            GlobalContext.AssignModelRoot(monster.Transform);
            monster.Transform.Position = GetRandomPosition();
            monster.SetActive(true);
            monster.GetInChildren(skins);
            skins.ForEach(skin => SetShader(skin, shader));
            skins.Clear();
        }
    }

    protected override void RemoveAll()
    {
        mMonsters.ForEach(monster => EngineObject.Destroy(monster));
        mMonsters.Clear();
    }

    /// <summary>
    /// Writes the result to the table. The column for draw calls is always 0, because draw calls aren't measured. The
    /// column only exists so that the table keeps its format.
    /// </summary>
    protected override void WriteResult(int time)
    {
        const int DRAW_CALLS = 0;
        int score = 5 * mPassCount + time;
        if (mCurPath != "")
            WriteLine(LOG_FILE, mCurPath, mPassCount, time, DRAW_CALLS, score);
        mCurPath = "";
    }

    private void SetShader(Renderer skin, Shader shader)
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
