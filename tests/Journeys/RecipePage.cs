using System.Text.RegularExpressions;

namespace Kestrun.Journeys;

/// <summary>
/// Follows the recipes of "docs/steps.md" in a copy of the project, exactly as they are written there. A step must contain exactly one
/// of these sentences, or else nothing to do in the project's files:
/// <list type="bullet">
/// <item>Copy `FILE` to `FILE`. Both can also be folders.</item>
/// <item>In `FILE`, replace `TEXT` with `TEXT`.</item>
/// <item>Create `FILE`:</item>
/// <item>At the end of `FILE`, add these lines:</item>
/// <item>In `FILE` and `FILE`, add this line below `TEXT`:</item>
/// </list>
/// </summary>
/// <param name="project">The folder of the project, which stays as it is.</param>
/// <param name="copy">The folder for the changed files.</param>
internal sealed partial class RecipePage(string project, string copy)
{
    private const string CODE_FENCE = "```";

    /// <summary>Parts of the sentences that tell the reader to do something else.</summary>
    private static readonly string[] mOtherTasks = ["Run `./play`", "Copy the whole project"];

    /// <summary>The files that were created or changed, with their paths within the project.</summary>
    public HashSet<string> ChangedFiles { get; } = [];

    /// <summary>Follows the steps of all recipes.</summary>
    /// <exception cref="InvalidDataException">A step isn't clear, or its text isn't in the file.</exception>
    public void FollowAll()
    {
        string[] lines = File.ReadAllLines(Path.Combine(project, "docs/steps.md"));
        for (int i = 0; i < lines.Length; i++)
        {
            if (!StepPattern().IsMatch(lines[i]))
                continue;
            // There is an empty line between a step and its code.
            bool hasCode = i + 2 < lines.Length && lines[i + 2].StartsWith(CODE_FENCE, StringComparison.Ordinal);
            string code = hasCode ? string.Concat(lines.Skip(i + 3).TakeWhile(line => line != CODE_FENCE).Select(line => line + "\n")) : "";
            try
            {
                Follow(lines[i], code);
            }
            catch (Exception e) when (e is InvalidDataException or IOException)
            {
                throw new InvalidDataException($"docs/steps.md, line {i + 1}: {e.Message}", e);
            }
        }
    }

    /// <param name="code">The code below the step, or an empty text.</param>
    private void Follow(string step, string code)
    {
        Regex[] tasks = [CreationPattern(), AppendingPattern(), InsertionPattern(), CopyPattern(), ReplacementPattern()];
        if (tasks.Sum(pattern => pattern.Count(step)) > 1)
            throw new InvalidDataException("this step consists of several tasks; write a step for each of them");

        bool needsCode = true;
        if (CreationPattern().Match(step) is { Success: true } creation)
            Create(creation.Groups["file"].Value, code);
        else if (AppendingPattern().Match(step) is { Success: true } appending)
            Write(appending.Groups["file"].Value, Read(appending.Groups["file"].Value) + code);
        else if (InsertionPattern().Match(step) is { Success: true } insertion)
            foreach (Capture file in insertion.Groups["file"].Captures)
                Insert(file.Value, insertion.Groups["text"].Value, code);
        else
        {
            needsCode = false;
            Match copy = CopyPattern().Match(step), replacement = ReplacementPattern().Match(step);
            if (copy.Success)
                Copy(copy.Groups["file"].Value, copy.Groups["target"].Value);
            else if (replacement.Success)
                Replace(replacement.Groups["file"].Value, replacement.Groups["old"].Value, replacement.Groups["new"].Value);
            else if (!Array.Exists(mOtherTasks, step.Contains))
                throw new InvalidDataException("this step doesn't say clearly what to do with which file");
        }
        if (needsCode != (code != ""))
            throw new InvalidDataException(needsCode ? "the code is missing" : "this step doesn't say where the code belongs");
    }

    private void Create(string file, string content)
    {
        if (File.Exists(Path.Combine(project, file)))
            throw new InvalidDataException($"{file} already exists");
        Write(file, content);
    }

    /// <summary>Copies a file, or a folder with its files.</summary>
    private void Copy(string source, string target)
    {
        string sourcePath = GetPath(source), targetPath = Path.Combine(copy, target);
        if (Directory.Exists(sourcePath))
        {
            foreach (string file in Directory.EnumerateFiles(sourcePath))
            {
                string name = Path.GetFileName(file);
                Copy($"{source}/{name}", $"{target}/{name}");
            }
            return;
        }
        Directory.CreateDirectory(Path.GetDirectoryName(targetPath)!);
        File.Copy(sourcePath, targetPath);
        ChangedFiles.Add(target);
    }

    /// <summary>Inserts code after the first line that contains a text.</summary>
    private void Insert(string file, string text, string code)
    {
        string content = Read(file);
        int lineEnd = content.IndexOf('\n', FindText(file, content, text));
        Write(file, content.Insert(lineEnd + 1, code));
    }

    /// <summary>Replaces a text where it occurs for the first time.</summary>
    private void Replace(string file, string oldText, string newText)
    {
        string content = Read(file);
        int start = FindText(file, content, oldText);
        Write(file, content.Remove(start, oldText.Length).Insert(start, newText));
    }

    private static int FindText(string file, string content, string text)
    {
        int start = content.IndexOf(text, StringComparison.Ordinal);
        return start >= 0 ? start : throw new InvalidDataException($"{file} doesn't contain {text}");
    }

    private string Read(string file) => File.ReadAllText(GetPath(file));

    private void Write(string file, string content)
    {
        string path = Path.Combine(copy, file);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllText(path, content);
        ChangedFiles.Add(file);
    }

    /// <summary>Returns the path of a file in the copy, or in the project if the copy doesn't have it yet.</summary>
    private string GetPath(string file)
    {
        string path = Path.Combine(copy, file);
        return File.Exists(path) ? path : Path.Combine(project, file);
    }

    [GeneratedRegex(@"^\d+\. ")]
    private static partial Regex StepPattern();

    [GeneratedRegex(@"\bCreate [^`.]*`(?<file>[^`]+)`")]
    private static partial Regex CreationPattern();

    [GeneratedRegex(@"\bAt the end of `(?<file>[^`]+)`, add ")]
    private static partial Regex AppendingPattern();

    [GeneratedRegex(@"\bIn `(?<file>[^`]+)`(?: and `(?<file>[^`]+)`)?, add [^`.]*\bbelow [^`.]*`(?<text>[^`]+)`")]
    private static partial Regex InsertionPattern();

    [GeneratedRegex(@"\bCopy `(?<file>[^`]+)` to `(?<target>[^`]+)`")]
    private static partial Regex CopyPattern();

    [GeneratedRegex(@"\b[Ii]n `(?<file>[^`]+)`, replace `(?<old>[^`]+)` with `(?<new>[^`]+)`")]
    private static partial Regex ReplacementPattern();
}
