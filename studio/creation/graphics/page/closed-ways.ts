type Rule = (text: string, type: string, sink: string) => string

interface TrustedTypes {
  createPolicy(name: 'default', rules: Record<'createHTML' | 'createScript' | 'createScriptURL', Rule>): void
}

const NESTED_PAGE = /<(?:i?frame|frameset|object|embed|fencedframe)\b/gi

/**
 * Closes what the page's policy can't: peer connections reach the network, and a page within the scene would have them
 * anew. The browser asks the default rules for every text that becomes markup or script.
 */
export function closeOtherWays(): void {
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) Reflect.deleteProperty(window, name)
  const { trustedTypes } = window as Window & { trustedTypes?: TrustedTypes }
  const same: Rule = (text) => text
  trustedTypes?.createPolicy('default', {
    createHTML: (text, _, sink) => (sink.endsWith('srcdoc') ? '' : text.replace(NESTED_PAGE, '<template')),
    createScript: same,
    createScriptURL: same,
  })
}
