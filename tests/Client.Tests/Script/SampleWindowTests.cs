using System.Runtime.CompilerServices;
using Engine;
using Engine.Tests.Platform;
using Kestrun.Tests.Util;
using Lua;

namespace Kestrun.Tests.Script;

/// <summary>A window of the sample game, from its first frame to the last trace of it.</summary>
public sealed class SampleWindowTests : ScriptHostTest
{
    [Fact]
    public void A_window_works_and_leaves_nothing_behind()
    {
        using var content = new LoadingBundle();
        using var server = new AnswerServer("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nThank you");
        CopyScripts();
        GlobalContext.Init(GlobalContext.ContextType.Start);
        GlobalContext.Init(GlobalContext.ContextType.Update);
        StepUntil(() => Scripts.IsComplete);
        LuaMachine machine = Scripts.Machine!;
        Assert.True(machine.Run("Feedback = require('ui.feedback')"));
        OpenAndClose();
        Settle(machine);
        (int, int) before = (machine.HandleCount, machine.ReferenceCount);

        WeakReference window = Use(machine, server);
        Settle(machine);
        Assert.False(window.IsAlive);
        Assert.Equal(before, (machine.HandleCount, machine.ReferenceCount));
        Assert.Equal(0, SceneObject.Find("Windows")!.Transform.ChildCount);

        void OpenAndClose() => machine.Run("Feedback:open(''):close()");
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    private WeakReference Use(LuaMachine machine, AnswerServer server)
    {
        Assert.True(machine.Run($"Feedback:open('{server.Address}')"));
        Transform window = SceneObject.Find("Windows")!.Transform.GetChild(0);
        InputField input = window.Find("input")!.GetComponent<InputField>()!;
        foreach (string line in (string[])["More kestrels", "", "Less wind"])
        {
            input.Value = line;
            Click(window, "add");
        }

        Transform lines = window.Find("list/view/lines")!;
        Assert.Equal(["", "More kestrels", "Less wind"],
            Enumerable.Range(0, lines.ChildCount).Select(i => TextOf(lines.GetChild(i), "text")));

        Click(window, "send");
        StepUntil(() => TextOf(window, "answer") == "Thank you");
        Assert.EndsWith("text=More+kestrels%0ALess+wind", server.Asked);
        Click(window, "close");
        Step(10);
        Assert.True(window == null);
        return new WeakReference(window);
    }

    private static string TextOf(Transform parent, string path) => parent.Find(path)!.GetComponent<Text>()!.Value;

    private static void Click(Transform window, string button) =>
        window.Find(button)!.GetComponent<Button>()!.OnPointerClick(new PointerEvent());

    private void Settle(LuaMachine machine)
    {
        for (int i = 0; i < 3; i++)
        {
            Step(3);
            machine.Collect();
            GC.Collect();
            GC.WaitForPendingFinalizers();
            GC.Collect();
        }

        machine.Collect();
    }

    private static void CopyScripts([CallerFilePath] string file = "")
    {
        string folder = Path.Combine(Path.GetDirectoryName(file)!, "../../../content/scripts");
        foreach (string script in Directory.GetFiles(folder, "*.lua", SearchOption.AllDirectories))
            WriteScript(Path.ChangeExtension(Path.GetRelativePath(folder, script), null), File.ReadAllText(script));
    }
}
