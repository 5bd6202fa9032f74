import { BlockList, isIP } from 'node:net'

const LOCAL_NETWORKS = new BlockList()
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const) {
  LOCAL_NETWORKS.addSubnet(network, prefix, 'ipv4')
}

/** Addresses that everybody can reach; the rest is for this machine and its networks. */
const PUBLIC_V6 = new BlockList()
PUBLIC_V6.addSubnet('2000::', 3, 'ipv6')

const LOCAL_NAME = /(^|\.)(localhost|local|internal|intranet|lan|home|corp|home\.arpa)$/

/** Whether the link leads to the open web, and not to this machine, its networks or a file. */
export function isPublicLink(link: string): boolean {
  const url = URL.canParse(link) ? new URL(link) : undefined
  if (!url || !/^https?:$/.test(url.protocol)) return false
  const host = url.hostname.replace(/^\[|\]$|\.$/g, '')
  if (isIP(host) === 4) return !LOCAL_NETWORKS.check(host, 'ipv4')
  if (isIP(host) === 6) return PUBLIC_V6.check(host, 'ipv6') && !/^(2002|2001:0?):/.test(host)
  return host.includes('.') && !LOCAL_NAME.test(host)
}
