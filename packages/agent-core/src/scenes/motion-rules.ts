/*
 * Looks for GSAP motion that will not play as meant, working only on the tweens and styles already
 * read into a ScenePage. Three exported checks cover tweens that replace a CSS transform, tweens
 * that overlap in time and tweens of layout properties. They share no state and can be called in
 * any order. Each gathers its findings in a Map whose key drops repeats, so the result comes in
 * the order of first discovery.
 */
import { type CodeLayerFinding, finding } from './findings'
import type { ScenePage } from './scene-page'
import { stretchesOf } from './text-stretches'
import type { SceneTween } from './tweens'

const TRANSLATE_PROPS = ['x', 'y', 'xPercent', 'yPercent']
const SCALE_PROPS = ['scale', 'scaleX', 'scaleY']
const TRANSFORM_PROPS = [
  ...TRANSLATE_PROPS,
  ...SCALE_PROPS,
  'z',
  'rotation',
  'rotate',
  'rotationX',
  'rotationY',
  'skewX',
  'skewY',
  'transform',
]

/** What to animate in place of a property that lays the page out again. */
const LAYOUT_FIX: ReadonlyMap<string, string> = new Map([
  ['left', 'x'],
  ['right', 'x'],
  ['top', 'y'],
  ['bottom', 'y'],
  ['margin', 'x/y'],
  ['marginLeft', 'x'],
  ['marginRight', 'x'],
  ['marginTop', 'y'],
  ['marginBottom', 'y'],
  ['width', 'scaleX (transformOrigin at the edge it grows from)'],
  ['height', 'scaleY (transformOrigin at the edge it grows from)'],
  ['fontSize', 'scale'],
  ['letterSpacing', 'each letter’s x (split the text), or a still value'],
  ['wordSpacing', 'each word’s x (split the text), or a still value'],
])

/** Tweens that replace a CSS transform, and with it the centring or scale that it gave. */
export function cssTransformConflicts(page: ScenePage): CodeLayerFinding[] {
  // Looked up with the tween's selector text exactly as written: `#title` finds a rule for
  // `#title`, while a tween on `.card #title` finds nothing and is passed over.
  const transforms = cssTransforms(page)
  const findings = new Map<string, CodeLayerFinding>()
  for (const { selector, method, props } of page.tweens) {
    const transform = transforms.get(selector)
    if (!transform || findings.has(selector) || (method !== 'to' && method !== 'set')) continue
    // For `translate(-50%, -50%) scale(1.1)` both lists count; for `rotate(5deg)` neither does,
    // and no property can conflict.
    const replaced = [
      ...(/translate/i.test(transform) ? TRANSLATE_PROPS : []),
      ...(/scale/i.test(transform) ? SCALE_PROPS : []),
    ]
    const conflicts = props.filter((prop) => replaced.includes(prop))
    if (conflicts.length === 0) continue
    const vars = asTweenVars(transform)
    const fix = vars
      ? `Remove the CSS transform and give GSAP its values (${vars}), e.g. tl.fromTo('${selector}', { ${vars} }, { ${vars}, … })`
      : `Remove the CSS transform and let GSAP own it with tl.fromTo('${selector}', {…}, {…})`
    findings.set(
      selector,
      finding(
        'gsap_css_transform_conflict',
        `“${selector}” has CSS \`transform: ${transform}\` and a GSAP tween animates ${conflicts.join('/')}: GSAP replaces the whole CSS transform, so its centring or scale is lost when the tween starts. ${fix}`,
      ),
    )
  }
  return [...findings.values()]
}

/** Two tweens of one timeline that move the same thing at the same time. */
export function tweenTransformConflicts({ tweens }: ScenePage): CodeLayerFinding[] {
  const tweensByTarget = new Map<string, SceneTween[]>()
  for (const tween of tweens) {
    const { start, end, overwrite, owner, selector } = tween
    // Written as a negation so that NaN falls out too: a start or end that the script does not
    // tell compares false with everything. Instant `set` calls, whose end equals their start, go
    // the same way. The sort by start further on relies on this, as NaN has no place in an order.
    if (!(end > start) || end === Infinity || overwrite) continue
    // The owner belongs in the key because times count along its own timeline; seconds of two
    // timelines cannot be compared.
    const target = `${owner} ${selector}`
    const known = tweensByTarget.get(target)
    if (known) known.push(tween)
    else tweensByTarget.set(target, [tween])
  }
  const findings = new Map<string, CodeLayerFinding>()
  for (const [earlier, tween] of [...tweensByTarget.values()].flatMap(overlappingTweens)) {
    const { start: from, selector } = tween
    const to = Math.min(earlier.end, tween.end)
    // The pairs overlap in time alone, so this can come out empty: x in one and y in the other
    // share nothing.
    const shared = movedProps(earlier)
      .filter((prop) => tween.props.includes(prop))
      .join('/')
    const key = `${shared} ${selector}`
    if (!shared || findings.has(key)) continue
    findings.set(
      key,
      finding(
        'overlapping_gsap_tweens',
        `two tweens on “${selector}” both animate ${shared} between ${from.toFixed(2)} and ${to.toFixed(2)} s: the later one takes over mid-move and cuts the earlier one off where they meet. Shorten the earlier tween or start the later one where it ends, give the later one overwrite: 'auto', or animate a wrapper element in one of them`,
      ),
    )
  }
  return [...findings.values()]
}

/** Of the tweens that move the same properties only the one that runs longest can reach into a later one. */
function overlappingTweens(tweens: readonly SceneTween[]): [earlier: SceneTween, later: SceneTween][] {
  const pairs: [SceneTween, SceneTween][] = []
  const longestByProps = new Map<string, SceneTween>()
  // Sorting by start means that whatever the map holds began no later than the current tween, so
  // one comparison of end with start decides the overlap. Equal starts keep their script order.
  for (const tween of tweens.toSorted((one, other) => one.start - other.start)) {
    const moved = movedProps(tween).join()
    if (!moved) continue
    for (const earlier of longestByProps.values()) {
      // Strict, so a tween that starts at 1 where another ends at 1 is no overlap.
      if (earlier.end > tween.start) pairs.push([earlier, tween])
    }
    const longest = longestByProps.get(moved)
    // The latest end wins, not the latest start. After tweens over 0–5 and 1–2 the first stays, so
    // one starting at 3 is still paired with it. Storing comes after the comparison, or a tween
    // would meet itself.
    if (!longest || tween.end > longest.end) longestByProps.set(moved, tween)
  }
  return pairs
}

function movedProps({ props }: SceneTween): string[] {
  return props.filter((prop) => TRANSFORM_PROPS.includes(prop))
}

/** Tweens of properties that lay the page out again on every frame. */
export function layoutTweens({ tweens }: ScenePage): CodeLayerFinding[] {
  const findings = new Map<string, CodeLayerFinding>()
  for (const { selector, method, props } of tweens) {
    // A `set` jumps once and has no frames in between, so it counts as animating nothing.
    const animated = method === 'set' ? [] : props.filter((prop) => LAYOUT_FIX.has(prop))
    const key = `${animated} ${selector}`
    if (animated.length === 0 || findings.has(key)) continue
    const fixes = animated.map((prop) => `${LAYOUT_FIX.get(prop)} for ${prop}`).join('; ')
    findings.set(
      key,
      finding(
        'gsap_non_transform_motion',
        `a tween on “${selector}” animates ${animated.join(', ')}, which re-lays the page out and snaps to whole pixels each frame, so slow motion and ease-out tails stutter: animate ${fixes} instead`,
      ),
    )
  }
  return [...findings.values()]
}

/** The CSS transform of every simple selector that has one; the first that is found counts. */
function cssTransforms({ styles, inlineStyles }: ScenePage): ReadonlyMap<string, string> {
  const transforms = new Map<string, string>()
  const read = (selectors: readonly string[], block: string) => {
    // The name must follow the block's start, a semicolon or white space, which keeps
    // `text-transform` and `-webkit-transform` out.
    const transform = /(?:^|[;\s])transform\s*:([^;]*)/i.exec(block)?.[1]?.trim()
    if (!transform || transform === 'none') return
    for (const selector of selectors) if (!transforms.has(selector)) transforms.set(selector, transform)
  }
  for (const style of styles) {
    for (const { opening, inner } of stretchesOf(style, /([#.][\w-]+)\s*\{/, /\}/)) read([opening[1]!], inner)
  }
  for (const { selectors, body } of inlineStyles) read(selectors, body)
  return transforms
}

/** A CSS transform as settings of a tween; nothing when it has a part that they cannot tell. */
function asTweenVars(transform: string): string | undefined {
  const vars: string[] = []
  for (const { opening, inner } of stretchesOf(transform, /\b([a-z]\w*)\(/, /\)/)) {
    const [first = '', second] = inner.split(',').map((value) => value.trim())
    const parts = partsOf(opening[1]!.toLowerCase(), first, second)
    // One part that cannot be told spoils the whole, since a partial list would lose the rest of
    // the transform. `translate(var(--x), 0)` is cut at the first closing bracket, reads as `x:
    // NaN` and gives undefined.
    if (!parts || parts.some((part) => part.endsWith('NaN'))) return undefined
    vars.push(...parts)
  }
  return vars.join(', ') || undefined
}

function partsOf(name: string, first: string, second: string | undefined): string[] | undefined {
  const number = Number.parseFloat(first)
  switch (name) {
    case 'translate':
      // `translate(-50%, 12px)` gives `xPercent: -50` and `y: 12`; with one argument no y is
      // written.
      return [offsetOf('x', first), ...(second === undefined ? [] : [offsetOf('y', second)])]
    case 'translatex':
      return [offsetOf('x', first)]
    case 'translatey':
      return [offsetOf('y', first)]
    case 'scale':
      return [`scale: ${number}`]
    case 'rotate':
      return [`rotation: ${number}`]
    default:
      return undefined
  }
}

function offsetOf(axis: 'x' | 'y', value: string): string {
  return `${axis}${value.endsWith('%') ? 'Percent' : ''}: ${Number.parseFloat(value)}`
}
