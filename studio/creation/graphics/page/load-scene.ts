/*
 * Turns the session's input into a running scene and hands back all that drawing a frame needs.
 * Patches to the page's time, animations, addresses and errors go in first, so that the scene's
 * scripts meet them from their first line. Then the document is built inside the capture canvas,
 * scripts run one by one in document order with the main script last, and the page's load events
 * are played by hand. Once the frame function, fonts and pictures are there, the animations are
 * set to time zero and the styles are searched for features that need extra steps.
 */
import type { GraphicMotion } from '../graphic-motion'
import type { SessionInput } from '../page-messages'
import { SCENE_BASE_URL } from '../scene-address'
import { type AnimationClock, installAnimationClock } from './animation-clock'
import { closeOtherWays } from './closed-ways'
import { createElementCapture, type ElementCapture } from './element-capture'
import { hideFromScene } from './hidden-canvas'
import { captureSceneErrors, type SceneErrors } from './scene-errors'
import {
  openSceneResources,
  type ResourceResolver,
  resolveCssUrls,
  type SceneResources,
} from './scene-resources'
import { pinSceneTime, type SceneTime } from './scene-time'
import { patchUrlLoading, rewriteLaterUrls, rewriteTreeUrls } from './scene-urls'
import { seekIntoFrames } from './video-frames'

/**
 * Made once for a page and passed to drawSceneFrame for each frame, which shares its clock, time
 * and resources.
 */
export interface LoadedScene {
  root: HTMLElement
  capture: ElementCapture
  clock: AnimationClock
  motion: GraphicMotion
  time: SceneTime
  errors: SceneErrors
  resources: SceneResources
  /** What a whole document has behind its body. */
  background?: string
  uses3D: boolean
  usesBackdrops: boolean
}

/**
 * Running out of this time or the script time does not fail the scene: loading goes on with what
 * is there.
 */
const PREPARATION_TIMEOUT_MS = 10_000
const SCRIPT_TIMEOUT_MS = 30_000
/** A page's own runtime may define the frame function some time after its scripts. */
const FRAME_FUNCTION_TIMEOUT_MS = 20_000
/**
 * An empty type counts as JavaScript. Types such as `importmap` or `application/json` don't match,
 * so those scripts stay as data.
 */
const RUNNABLE_SCRIPT = /^(|module|(text|application)\/(x-)?(java|ecma)script)$/i

/** Builds the scene's document in this page and runs its scripts. */
export async function loadScenePage(input: SessionInput): Promise<LoadedScene> {
  // Has to precede every script of the scene, since it keeps the browser's own functions before
  // the scene can replace them.
  closeOtherWays()
  const resources = openSceneResources(input)
  const { resolve } = resources
  const errors = captureSceneErrors()
  const motion = installMotion(input.motion)
  const time = pinSceneTime()
  const clock = installAnimationClock(() => time.milliseconds)
  seekIntoFrames()
  patchUrlLoading(resolve)
  rewriteLaterUrls(resolve)

  const { root, canvas, scripts } = buildDocument(input, resolve)
  // The map must be in the page before the first module that relies on its names.
  addImportMap(scripts, input.imports, resources)
  const capture = createElementCapture(canvas, root)
  await Promise.all([capture.ready(), settled(awaitStyles(), PREPARATION_TIMEOUT_MS)])

  let readyState: DocumentReadyState = 'loading'
  // The scene starts late in a page that already exists, so its state is acted out: scripts that
  // see `loading` wait for the events that are dispatched below.
  Object.defineProperty(document, 'readyState', { configurable: true, get: () => readyState })
  for (const script of scripts) await runScript(script)
  await runMainScript(input.javascript)
  errors.throwAny()
  readyState = 'interactive'
  document.dispatchEvent(new Event('DOMContentLoaded', { bubbles: true }))
  readyState = 'complete'
  window.dispatchEvent(new Event('load'))
  // A scene that mentions the name nowhere in its markup or main script is not waited for.
  if ((input.html + input.javascript).includes('renderGraphicFrame')) await awaitFrameFunction(errors)

  // A whole document may have broken pictures, so no fragment is passed for it; for a fragment
  // they are an error.
  await awaitSceneImages(resources, input.document ? null : root)
  clock.sync(0)
  errors.throwAny()
  // Read after the scripts, which may have changed the styles.
  const { backgroundColor } = getComputedStyle(document.documentElement)
  // Tested once, so that drawSceneFrame can skip the depth and backdrop steps for a scene that
  // uses neither.
  const elements = [root, ...root.querySelectorAll('*')]
  const uses = (test: (style: CSSStyleDeclaration) => boolean) =>
    elements.some((element) => test(getComputedStyle(element)))
  return {
    root,
    capture,
    clock,
    motion,
    time,
    errors,
    resources,
    ...(backgroundColor !== 'rgba(0, 0, 0, 0)' && { background: backgroundColor }),
    uses3D: uses(({ transformStyle }) => transformStyle === 'preserve-3d'),
    usesBackdrops: uses(({ backdropFilter }) => !['', 'none'].includes(backdropFilter)),
  }
}

/** Waits for fonts and pictures; in a fragment a picture that can't be shown ends the scene. */
export async function awaitSceneImages(
  { pictures }: SceneResources,
  fragment?: Element | null,
): Promise<void> {
  await document.fonts.ready
  await Promise.all(pictures)
  const pending = [...document.querySelectorAll('img')].filter(({ complete }) => !complete)
  // A picture that fails to decode is no error at this point; the check below decides on it.
  await Promise.all(pending.map((image) => image.decode().catch(() => {})))
  const broken = [...(fragment?.querySelectorAll('img') ?? [])].find(
    (image) => image.getAttribute('src') && image.complete && image.naturalWidth === 0,
  )
  if (broken) throw new Error(`A required image did not load (${broken.getAttribute('src')}).`)
}

/** The library comes as text; an inline script runs at once. */
function installMotion(source: string): GraphicMotion {
  const script = document.createElement('script')
  // A property defined this way can be neither overwritten nor redefined, so the scene's scripts
  // can't swap the library.
  script.textContent = `Object.defineProperty(window, 'quobrixMotion', { value: (${source})() })`
  document.head.append(script)
  script.remove()
  return window.quobrixMotion
}

/** The scene's body stands inside the canvas that draws it. */
function buildDocument(
  { html, css, width, height, background }: SessionInput,
  resolve: ResourceResolver,
): { root: HTMLElement; canvas: HTMLCanvasElement; scripts: HTMLScriptElement[] } {
  const parsed = new DOMParser().parseFromString(html, 'text/html')
  for (const script of parsed.querySelectorAll<HTMLScriptElement>('script[src]')) {
    // Notes the address as written before rewriteTreeUrls goes over the tree.
    script.dataset.sceneSrc = script.getAttribute('src')!
  }
  rewriteTreeUrls(parsed, resolve)
  const base = document.createElement('base')
  base.href = SCENE_BASE_URL
  const style = document.createElement('style')
  style.textContent = sceneBaseStyle(width, height, background)
  const sceneStyle = document.createElement('style')
  sceneStyle.dataset.quobrixScene = ''
  sceneStyle.textContent = resolveCssUrls(css, resolve)

  const canvas = document.createElement('canvas')
  canvas.id = 'quobrix-capture'
  // Has the browser lay out the children of the canvas, without which the root could not be drawn
  // into it.
  canvas.setAttribute('layoutsubtree', '')
  Object.assign(canvas, { width, height })
  // A second body element, so that the scene's `body` selectors still match the root.
  const root = document.createElement('body')
  copyAttributes(parsed.documentElement, document.documentElement)
  copyAttributes(parsed.body, root)
  root.dataset.quobrixRoot = ''
  const head = [...parsed.head.childNodes].filter(
    (node) => !(node instanceof HTMLBaseElement || node instanceof HTMLMetaElement),
  )
  // The base comes first, for the addresses after it. The base style precedes the scene's styles,
  // which therefore win at equal specificity.
  document.head.replaceChildren(base, style, ...head, sceneStyle)
  root.append(...parsed.body.childNodes)
  canvas.append(root)
  document.body.remove()
  document.documentElement.append(canvas)
  // The browser looks for the body directly below the html element and would not find one inside a
  // canvas.
  Object.defineProperty(document, 'body', { configurable: true, get: () => root })
  hideFromScene(canvas, root)
  return { root, canvas, scripts: [...document.querySelectorAll('script')] }
}

/** Newer browsers clip a canvas in the capture as if it lay at the origin, unless it has a transform of its own. */
function sceneBaseStyle(width: number, height: number, background: string): string {
  const size = `width: ${width}px; height: ${height}px;`
  const fill = background === 'transparent' ? '' : ` background: ${background};`
  // `:where` adds no specificity, so a `translate` that the scene gives its canvases wins over
  // this one.
  return `html { margin: 0; ${size} overflow: hidden; }
*, *::before, *::after { box-sizing: border-box; }
:where(canvas) { translate: 0px; }
#quobrix-capture { all: unset; display: block; ${size} }
[data-quobrix-root] { position: relative; margin: 0; ${size} overflow: hidden;${fill} }`
}

function copyAttributes(from: Element, to: Element): void {
  for (const { name, value } of from.attributes) to.setAttribute(name, value)
}

/** One map for the page: what its own maps name, and what the studio gives it. */
function addImportMap(
  scripts: readonly HTMLScriptElement[],
  given: Readonly<Record<string, string>>,
  { resolve, urlOf }: SceneResources,
): void {
  const imports: Record<string, string> = {}
  for (const { type, textContent } of scripts) {
    // The scene's own maps never run, as runScript passes over their type; their entries are
    // merged into the one map here.
    if (type !== 'importmap') continue
    const own = (JSON.parse(textContent) as { imports?: Record<string, string> }).imports ?? {}
    for (const [specifier, reference] of Object.entries(own)) imports[specifier] = resolve(reference)
  }
  // Comes second, so a given specifier replaces one of the same name from the scene's maps.
  for (const [specifier, name] of Object.entries(given)) {
    const url = urlOf(name)
    if (url) imports[specifier] = url
  }
  const map = document.createElement('script')
  map.type = 'importmap'
  map.textContent = JSON.stringify({ imports })
  document.head.prepend(map)
}

/** Scripts of parsed markup never run by themselves: each is put in again, in the order of the document. */
async function runScript(parsed: HTMLScriptElement): Promise<void> {
  // An earlier script may have removed this one from the document; then it doesn't run.
  if (!RUNNABLE_SCRIPT.test(parsed.type) || !parsed.isConnected) return
  const script = document.createElement('script')
  copyAttributes(parsed, script)
  // Also takes away a copied `async` attribute.
  script.async = false
  if (script.src) {
    const ended = new Promise((resolve) => {
      script.addEventListener('load', resolve)
      // A script that can't be loaded ends the wait too, and the next one gets its turn.
      script.addEventListener('error', resolve)
    })
    parsed.replaceWith(script)
    await settled(ended, SCRIPT_TIMEOUT_MS)
    return
  }
  const text = parsed.textContent ?? ''
  if (script.type !== 'module') {
    script.textContent = text
    // An inline classic script runs during this very insertion, so there is nothing to wait for.
    parsed.replaceWith(script)
    return
  }
  // An inline module runs later, so a line added at its end reports back through an event. The
  // random name keeps it apart from events of the scene and of other modules; the `error` listener
  // covers a module that throws before its last line.
  const end = `quobrix-${crypto.randomUUID()}`
  const ended = new Promise((resolve) => {
    window.addEventListener(end, resolve, { once: true })
    window.addEventListener('error', resolve, { once: true })
  })
  script.textContent = `${text}\n;window.dispatchEvent(new Event('${end}'))`
  parsed.replaceWith(script)
  await settled(ended, SCRIPT_TIMEOUT_MS)
}

/** A module, which may wait; a frame function that it declares counts as the page's. */
async function runMainScript(javascript: string): Promise<void> {
  // Names declared in a module don't reach the window, so the function is put there. The line
  // break keeps a closing `//` comment of the script from swallowing this text, and `typeof` does
  // not throw when the name is undeclared.
  const declared = `\n;if (typeof renderGraphicFrame === 'function') globalThis.renderGraphicFrame = renderGraphicFrame`
  const url = URL.createObjectURL(new Blob([javascript, declared], { type: 'text/javascript' }))
  await import(/* @vite-ignore */ url)
}

async function awaitFrameFunction(errors: SceneErrors): Promise<void> {
  for (let waited = 0; !window.renderGraphicFrame; waited += 20) {
    // Checked on each round, so that a script's own error surfaces at once and not as a missing
    // function after 20 seconds.
    errors.throwAny()
    if (waited >= FRAME_FUNCTION_TIMEOUT_MS) throw new Error('The scene never defined renderGraphicFrame.')
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
}

async function awaitStyles(): Promise<void> {
  const links = [...document.querySelectorAll<HTMLLinkElement>('link[rel~="stylesheet"]')]
  // A link has no sheet until it has loaded. One without an address would fire no event and hold
  // up the wait.
  const loading = links.filter((link) => link.href && !link.sheet)
  await Promise.all(
    loading.map(
      (link) =>
        new Promise((resolve) => {
          link.addEventListener('load', resolve)
          link.addEventListener('error', resolve)
        }),
    ),
  )
}

function settled(work: Promise<unknown>, timeout: number): Promise<unknown> {
  // The timer resolves, so a timeout looks to the caller like finished work; a rejection that
  // comes first is still passed on.
  return Promise.race([work, new Promise((resolve) => setTimeout(resolve, timeout))])
}
