using System.Diagnostics;
using System.Reflection;
using System.Text;

namespace Kestrun;

/// <summary>Small operations on scene objects, the interface and files that many parts of the client share.</summary>
public static partial class CommonHelper
{
    /// <summary>
    /// An object of one of the client's own classes by the class's name; null when there is no such class or it can't
    /// be made.
    /// </summary>
    public static object? CreateInstance(string className, object?[]? parameters = null, string nameSpace = "Kestrun")
    {
        if (typeof(CommonHelper).Assembly.GetType($"{nameSpace}.{className}") is not { } type)
            return null;
        try
        {
            return Activator.CreateInstance(type, parameters);
        }
        catch (Exception e)
        {
            // Skills name their classes in tables: a slip there mustn't cost more than the skill.
            LogHelper.Exception(e.InnerException ?? e);
            return null;
        }
    }

    /// <summary>The calls that led here, from the innermost outwards.</summary>
    [Given]
    public static string GetStackTraceInfo()
    {
        var text = new StringBuilder();
        foreach (StackFrame frame in new StackTrace(1, true).GetFrames())
        {
            MethodBase? method = frame.GetMethod();
            text.Append($" FileName = {frame.GetFileName()}, FullName = {method?.DeclaringType?.FullName}, ")
                .Append($"MethodName = {method?.Name}, FileLineNumber = {frame.GetFileLineNumber()}\r\n");
        }
        return text.ToString();
    }
}
