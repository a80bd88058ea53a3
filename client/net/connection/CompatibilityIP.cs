using System.Net.Sockets;

namespace Kestrun;

/// <summary>
/// Reads the address family from the server's address: "&amp;&amp;ipv6" after an address marks it as IPv6.
/// </summary>
public static class CompatibilityIP
{
    private const string SEPARATOR = "&&";
    private const string IPV4 = "ipv4";
    private const string IPV6 = "ipv6";

    /// <summary>Adds the mark for IPv4, in spite of the method's name. The port has no effect.</summary>
    public static string GetIPv6(string host, string port) => host + SEPARATOR + IPV4;

    public static void GetIpType(
        string serverIp, string serverPort, out string newServerIp, out AddressFamily newServerAddressFamily)
    {
        newServerIp = serverIp;
        newServerAddressFamily = AddressFamily.InterNetwork;
        // GetIPv6 adds the mark for IPv4 behind any mark that the address already has. Only the first mark counts.
        string[] parts = GetIPv6(serverIp, serverPort).Split(SEPARATOR);
        string firstMark = parts[1];
        if (firstMark != IPV6)
            return;
        newServerIp = parts[0];
        newServerAddressFamily = AddressFamily.InterNetworkV6;
    }
}
