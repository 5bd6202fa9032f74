type Rule = (text: string, type: string, sink: string) => string

interface TrustedTypes {
  createPolicy(name: 'default', rules: Record<'createHTML' | 'createScript' | 'createScriptURL', Rule>): void
}

const NESTED_PAGE = /<(?:i?frame|frameset|object|embed|fencedframe)\b/gi
const NESTED_PAGES = 'iframe, frame, object, embed, fencedframe'
/** Makes a shadow root without asking `attachShadow`. */
const SHADOW_MARKUP = /shadowrootmode/gi

/**
 * Closes what the page's policy can't: peer connections reach the network, and a page within the scene would have them
 * anew. The browser asks the default rules for every text that becomes markup or script.
 */
export function closeOtherWays(): void {
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection', 'XSLTProcessor']) {
    Reflect.deleteProperty(window, name)
  }
  keepNestedPagesOut()
  const { trustedTypes } = window as Window & { trustedTypes?: TrustedTypes }
  const same: Rule = (text) => text
  trustedTypes?.createPolicy('default', {
    createHTML: (text, _, sink) =>
      sink.endsWith('srcdoc')
        ? ''
        : text.replace(NESTED_PAGE, '<template').replace(SHADOW_MARKUP, 'data-shadow'),
    createScript: same,
    createScriptURL: same,
  })
}

/**
 * They also come as nodes, which no rule for texts sees. Their pages load only after the observers have run. The scene
 * may replace every function of the page, so the ones of the browser are kept.
 */
function keepNestedPagesOut(): void {
  const { apply } = Reflect
  const Observer = MutationObserver
  const { observe } = Observer.prototype
  const { attachShadow, remove } = Element.prototype
  const entries = { __proto__: null, childList: true, subtree: true }

  const watch = (root: Document | ShadowRoot, find: ParentNode['querySelectorAll']) => {
    const removeAll = () => {
      const pages: ArrayLike<Element> = apply(find, root, [NESTED_PAGES])
      for (let index = 0; pages[index]; index++) apply(remove, pages[index], [])
    }
    apply(observe, new Observer(removeAll), [root, entries])
  }

  watch(document, Document.prototype.querySelectorAll)
  const findInShadow = DocumentFragment.prototype.querySelectorAll
  Element.prototype.attachShadow = function (init) {
    // The root of a clone would be a new one that nobody watches.
    const root: ShadowRoot = apply(attachShadow, this, [{ ...init, clonable: false }])
    watch(root, findInShadow)
    return root
  }
}
