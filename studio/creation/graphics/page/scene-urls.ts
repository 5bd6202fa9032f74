/*
 * Leads the addresses that a scene uses to the files it carries, in three ways that share one
 * resolver. `rewriteTreeUrls` changes the elements already in a tree, `rewriteLaterUrls` watches
 * the document for new elements and changed styles, and `patchUrlLoading` wraps the setters and
 * loading functions that scripts call. An address that the resolver returns unchanged keeps its
 * meaning, so going over the same element twice does no harm.
 */
import { accessorsOf } from './accessors'
import { type ResourceResolver, resolveCssUrls } from './scene-resources'

const URL_ATTRIBUTES = ['src', 'href', 'xlink:href', 'poster', 'data', 'background']

const URL_PROPERTIES: readonly [prototype: object, property: string][] = [
  [HTMLImageElement.prototype, 'src'],
  [HTMLMediaElement.prototype, 'src'],
  [HTMLSourceElement.prototype, 'src'],
  [HTMLScriptElement.prototype, 'src'],
  [HTMLLinkElement.prototype, 'href'],
  [HTMLVideoElement.prototype, 'poster'],
]

/** Points an element, and for a template all in it, at the files that the scene carries. */
function rewriteElementUrls(element: Element, resolve: ResourceResolver): void {
  for (const name of URL_ATTRIBUTES) {
    const reference = element.getAttribute(name)?.trim()
    // A bare fragment points into the page itself, as an SVG `use` does, and needs no file.
    if (!reference || reference.startsWith('#')) continue
    const url = resolve(reference)
    if (url !== reference) element.setAttribute(name, url)
  }
  const sources = element.getAttribute('srcset')
  if (sources) element.setAttribute('srcset', resolveSourceSet(sources, resolve))
  const style = element.getAttribute('style')
  if (style?.includes('url(')) {
    const resolved = resolveCssUrls(style, resolve)
    // Under the observer this write reports one more change. The next pass finds addresses that
    // resolve to themselves, writes nothing, and the loop ends.
    if (resolved !== style) element.setAttribute('style', resolved)
  }
  if (element instanceof HTMLStyleElement && element.textContent.includes('url(')) {
    element.textContent = resolveCssUrls(element.textContent, resolve)
  }
  // A template's content is a fragment of its own, which `querySelectorAll` on the page doesn't
  // enter.
  if (element instanceof HTMLTemplateElement) rewriteTreeUrls(element.content, resolve)
}

export function rewriteTreeUrls(root: ParentNode, resolve: ResourceResolver): void {
  for (const element of root.querySelectorAll('*')) rewriteElementUrls(element, resolve)
}

/** The same for what scripts write as markup or set as a style. */
export function rewriteLaterUrls(resolve: ResourceResolver): void {
  const observer = new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes) {
      if (type === 'attributes') rewriteElementUrls(target as Element, resolve)
      for (const node of addedNodes) {
        // The text written into a rewritten style element comes by here as a text node and is
        // passed over.
        if (!(node instanceof Element)) continue
        // `querySelectorAll` finds only descendants, so the added element needs its own call.
        rewriteElementUrls(node, resolve)
        rewriteTreeUrls(node, resolve)
      }
    }
  })
  // Naming a filter also turns on the watching of attributes.
  observer.observe(document, { subtree: true, childList: true, attributeFilter: ['style'] })
}

/** The same for all that scripts load later. */
export function patchUrlLoading(resolve: ResourceResolver): void {
  for (const [prototype, property] of URL_PROPERTIES) {
    const { get, set } = accessorsOf(prototype, property)
    // The getter stays the browser's, so a script reads back the resolved address and not the one
    // it set.
    Object.defineProperty(prototype, property, {
      configurable: true,
      enumerable: true,
      get,
      set(value: unknown) {
        set.call(this, resolve(String(value)))
      },
    })
  }

  // Taken before the replacement below, which would otherwise call itself without end.
  const { setAttribute, setAttributeNS } = Element.prototype
  Element.prototype.setAttribute = function (name, value) {
    setAttribute.call(this, name, resolveAttribute(name.toLowerCase(), String(value), resolve))
  }
  Element.prototype.setAttributeNS = function (namespace, name, value) {
    // Compares the name without its prefix, so `xlink:href` counts as well as `href`.
    const isLink = name.split(':').at(-1) === 'href'
    setAttributeNS.call(this, namespace, name, isLink ? resolve(String(value)) : value)
  }

  const request = window.fetch.bind(window)
  window.fetch = (target, options) => {
    // The address of a `Request` can't be changed, so a new one is made that takes over the
    // method, headers and other settings of the old.
    if (!(target instanceof Request)) return request(resolve(String(target)), options)
    const url = resolve(target.url)
    return request(url === target.url ? target : new Request(url, target), options)
  }
  const open = XMLHttpRequest.prototype.open as (...values: unknown[]) => void
  XMLHttpRequest.prototype.open = function (method: string, url: string | URL, ...options: unknown[]) {
    // `true` spells out the default, an asynchronous request; a script's own `false` passes
    // through.
    open.call(this, method, resolve(String(url)), ...(options.length > 0 ? options : [true]))
  }
  // A string source is CSS with `url(...)` in it, while font data passes as it is.
  window.FontFace = new Proxy(FontFace, {
    construct: (target, [family, source, ...options]: ConstructorParameters<typeof FontFace>) =>
      new target(family, typeof source === 'string' ? resolveCssUrls(source, resolve) : source, ...options),
  })
}

function resolveAttribute(name: string, value: string, resolve: ResourceResolver): string {
  if (name === 'style') return value.includes('url(') ? resolveCssUrls(value, resolve) : value
  if (name === 'srcset') return resolveSourceSet(value, resolve)
  return URL_ATTRIBUTES.includes(name) && !value.startsWith('#') ? resolve(value) : value
}

function resolveSourceSet(sources: string, resolve: ResourceResolver): string {
  // A data address holds commas of its own, and needs no other.
  if (sources.includes('data:')) return sources
  return sources
    .split(',')
    .map((candidate) => {
      // From `a.png 2x` only `a.png` is resolved, and `2x` is put back behind it.
      const [url = '', ...descriptors] = candidate.trim().split(/\s+/)
      return [resolve(url), ...descriptors].join(' ')
    })
    .join(', ')
}
