using System.Runtime.CompilerServices;

[assembly: InternalsVisibleTo("VexilEngine.Tests")]
