using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;

namespace Analyzers;

/// <summary>The base class of this project's analyzers. They ignore generated code.</summary>
public abstract class Rule : DiagnosticAnalyzer
{
    public sealed override void Initialize(AnalysisContext context)
    {
        context.EnableConcurrentExecution();
        context.ConfigureGeneratedCodeAnalysis(GeneratedCodeAnalysisFlags.None);
        Register(context);
    }

    protected abstract void Register(AnalysisContext context);

    /// <param name="message">The text of the warning. It says what to do instead.</param>
    protected static DiagnosticDescriptor Describe(string id, string title, string message, params string[] tags) =>
        new(id, title, message, "Kestrun", DiagnosticSeverity.Warning, isEnabledByDefault: true, customTags: tags);
}
