import { BlockList, isIP } from 'node:net';

const NON_PUBLIC = new BlockList();
// 198.18.0.0/15 isn't in this list, because many VPNs resolve every host name to an address in it.
for (const [net, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.0.2.0', 24],
  ['192.168.0.0', 16],
  ['198.51.100.0', 24],
  ['203.0.113.0', 24],
  ['224.0.0.0', 4],
  ['240.0.0.0', 4],
] as const) {
  NON_PUBLIC.addSubnet(net, prefix);
}

const GLOBAL_IPV6 = new BlockList();
GLOBAL_IPV6.addSubnet('2000::', 3, 'ipv6');
// These ranges contain IPv6 addresses that include an IPv4 address, and addresses that are reserved for documentation.
for (const [net, prefix] of [
  ['2001::', 32],
  ['2001:db8::', 32],
  ['2002::', 16],
] as const)
  NON_PUBLIC.addSubnet(net, prefix, 'ipv6');

/**
 * Whether an IP address belongs to the public internet and not to this machine or its local network. Addresses in
 * 198.18.0.0/15 count as public, because many VPNs use them for every host name.
 */
export function isPublicIpAddress(address: string): boolean {
  switch (isIP(address)) {
    case 4:
      return !NON_PUBLIC.check(address);
    case 6:
      return GLOBAL_IPV6.check(address, 'ipv6') && !NON_PUBLIC.check(address, 'ipv6');
    default:
      return false;
  }
}
