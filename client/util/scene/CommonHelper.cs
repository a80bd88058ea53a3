using System.Diagnostics;
using System.Reflection;
using System.Text;

namespace Kestrun;

/// <summary>Small operations on scene objects, the interface and files that many parts of the client share.</summary>
public static partial class CommonHelper
{
    /// <summary>
    /// Creates an object of one of the client's classes by the name of the class. Returns null if there is no such
    /// class or its constructor fails.
    /// </summary>
    public static object? CreateInstance(string className, object?[]? parameters = null, string nameSpace = "Kestrun")
    {
        Type? type = typeof(CommonHelper).Assembly.GetType($"{nameSpace}.{className}");
        if (type == null)
            return null;
        try
        {
            return Activator.CreateInstance(type, parameters);
        }
        catch (Exception e)
        {
            // Tables contain the names of classes for skills. An error there must only affect that skill.
            LogHelper.Exception(e.InnerException ?? e);
            return null;
        }
    }

    /// <summary>Returns the list of calls that led to this method, beginning with the innermost.</summary>
    [Given]
    public static string GetStackTraceInfo()
    {
        var text = new StringBuilder();
        foreach (StackFrame frame in new StackTrace(skipFrames: 1, fNeedFileInfo: true).GetFrames())
        {
            MethodBase? method = frame.GetMethod();
            text.Append($" FileName = {frame.GetFileName()}, FullName = {method?.DeclaringType?.FullName}, ")
                .Append($"MethodName = {method?.Name}, FileLineNumber = {frame.GetFileLineNumber()}\r\n");
        }
        return text.ToString();
    }
}
