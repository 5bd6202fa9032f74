/*
 * Opens real scenes in the browser and judges them mainly by the pixels of the frames they return.
 * A scene starts from the shared fixture with some fields replaced, is opened through one helper
 * and is closed after its test. Another helper draws a returned frame onto a canvas and reads
 * single points as hex, which the tests compare with a few named colours. Besides drawing, the
 * tests cover the isolation of the page, hanging and aborted frames, lost canvases and the number
 * of pages in use.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import { afterEach, describe, expect, it } from 'vitest'
import { makeTestVideo, readFrameNumber } from '@/media/media-fixture'
import { drawSquare, makeScene } from '@/storage/workspace/scene-fixture'
import { openGraphicSession } from './graphic-session'
import { sceneLibraryFiles } from './scene-content'

type Session = Awaited<ReturnType<typeof openGraphicSession>>

const open: Session[] = []

afterEach(() => {
  // Taking all sessions out of the list at once closes each of them a single time and leaves the
  // list empty for the next test, even when the test before has failed.
  for (const session of open.splice(0)) session.close()
})

async function openScene(
  fields: Partial<GraphicScene>,
  files: Parameters<typeof openGraphicSession>[1] = [],
  options?: Parameters<typeof openGraphicSession>[3],
): Promise<Session> {
  const session = await openGraphicSession(makeScene(fields), files, new AbortController().signal, options)
  // Only a scene that opened gets here; when opening rejects, there is no session to close.
  open.push(session)
  return session
}

/** The colours at some places of a frame, as hex digits. */
async function colorsAt(
  session: Session,
  request: Parameters<Session['image']>,
  ...places: [x: number, y: number][]
): Promise<string[]> {
  const image = await session.image(...request)
  const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!
  context.drawImage(image, 0, 0)
  // The bitmap is released once its pixels are on the canvas; the points are read from the canvas.
  image.close()
  return places.map(([x, y]) =>
    Array.from(context.getImageData(x, y, 1, 1).data, (part) => part.toString(16).padStart(2, '0')).join(''),
  )
}

/**
 * Red, green, blue and alpha take two digits each. The last value is full transparency, which is
 * what a place shows where the scene paints nothing.
 */
const [red, lime, blue, clear] = ['ff0000ff', '00ff00ff', '0000ffff', '00000000']

it('draws any frame from its time alone, with its files, controls and animations', async () => {
  const session = await openScene(
    {
      html: '<img src="assets/square.png"><div id="runner"></div><div id="box"></div>',
      css: `img, div { position: absolute; top: 0; width: 20px; height: 20px }
        #runner { left: 40px; background: red; animation: run 2s linear both }
        @keyframes run { to { left: 100px } }
        #box { top: 50px; left: 0 }`,
      javascript: `import { half } from './modules/half.js'
        const box = document.getElementById('box')
        function renderGraphicFrame({ time, controls }) {
          box.style.background = time < half(2) ? controls.color : 'blue'
        }`,
      modules: { 'half.js': 'export const half = (value) => value / 2' },
      controls: [{ id: 'color', label: 'Colour', kind: 'color', default: '#ff0000' }],
    },
    [{ name: 'square.png', mimeType: 'image/png', bytes: await drawSquare('#00ff00') }],
  )
  // The points lie on the picture, on the runner at its start, on the runner halfway and on the
  // box. Frame 30 is second 1 of the 2 second run, so the runner has moved from 40 to 70 and
  // covers 70 to 90: the second point is empty and the third is red. The box is blue, because 1 is
  // not less than half of 2.
  const places: [number, number][] = [
    [10, 10],
    [50, 10],
    [80, 10],
    [10, 60],
  ]
  const late = await colorsAt(session, [30, {}], ...places)
  expect(late).toEqual([lime, clear, red, blue])
  expect(await colorsAt(session, [0, { color: '#00ff00' }], ...places)).toEqual([lime, red, clear, lime])
  // Frame 30 is asked for again after going back to frame 0. The same colours show that a frame
  // does not depend on those drawn before it.
  expect(await colorsAt(session, [30, {}], ...places)).toEqual(late)
})

it('finds its pictures wherever the scene names them', async () => {
  // The same kind of relative address is used in three places: in the style sheet, in markup that
  // the script writes during the frame, and in a style that the script sets. The last one names
  // another file, so a mix-up would show in the colour.
  const session = await openScene(
    {
      html: '<div id="styled"></div><div id="written"></div><div id="set"></div>',
      css: `div { position: absolute; width: 20px; height: 20px }
        #styled { background: url(assets/square.png) }
        #written { left: 40px }
        #set { left: 80px }`,
      javascript: `const byId = (id) => document.getElementById(id)
        function renderGraphicFrame() {
          byId('written').innerHTML = '<img src="assets/square.png">'
          byId('set').style.backgroundImage = 'url("assets/other.png")'
        }`,
    },
    [
      { name: 'square.png', mimeType: 'image/png', bytes: await drawSquare('#00ff00') },
      { name: 'other.png', mimeType: 'image/png', bytes: await drawSquare('#0000ff') },
    ],
  )
  const colors = await colorsAt(session, [0, {}], [10, 10], [50, 10], [90, 10])
  expect(colors).toEqual([lime, lime, blue])
})

// The three scripts differ in what the frame function returns: the promise of the helper, nothing
// at all, or a promise of its own that ends with the seeked event. The picture must be right in
// each case.
it.each([
  ['waits for', 'return quobrixMotion.seekVideo(video, time)'],
  ['only sets', 'video.currentTime = time'],
  ['sets and awaits', 'video.currentTime = time; return new Promise((end) => { video.onseeked = end })'],
])('shows the frame of a video whose time the scene %s, unless it is hidden', async (_, seek) => {
  const film = await makeTestVideo({ width: 160, height: 90, fps: 30, frames: 30, format: 'webm' })
  const bytes = new Uint8Array(await film.arrayBuffer())
  const session = await openScene(
    {
      html: '<video src="assets/film.webm"></video>',
      css: 'video { display: block; width: 160px; height: 90px }',
      javascript: `const video = document.querySelector('video')
        function renderGraphicFrame({ frame, time }) {
          video.style.visibility = frame === 20 ? 'hidden' : 'visible'
          ${seek}
        }`,
    },
    [{ name: 'film.webm', mimeType: 'video/webm', bytes }],
  )
  // The order jumps forwards and backwards, so a picture left over from the frame before would
  // carry the wrong number.
  for (const frame of [0, 17, 5, 8, 29]) {
    const image = await session.image(frame, {})
    expect(readFrameNumber(image)).toBe(frame)
    image.close()
  }
  // Frame 20 hides the video by its style; both points must then be empty instead of showing the
  // film.
  expect(await colorsAt(session, [20, {}], [10, 10], [80, 45])).toEqual([clear, clear])
})

it('shows canvases and videos wherever they lie', async () => {
  const film = await makeTestVideo({ width: 160, height: 90, fps: 30, frames: 3, format: 'webm' })
  const session = await openScene(
    {
      html: '<canvas></canvas><video src="assets/film.webm"></video>',
      css: 'canvas, video { position: absolute; left: 100px; width: 40px; height: 20px } video { top: 60px }',
      javascript: `const context = document.querySelector('canvas').getContext('2d')
        context.fillStyle = 'red'
        context.fillRect(0, 0, 300, 150)`,
    },
    [{ name: 'film.webm', mimeType: 'video/webm', bytes: new Uint8Array(await film.arrayBuffer()) }],
  )
  // Both elements begin at 100 from the left, the canvas at the top and the video at 60 from it.
  // The third point is level with the video but left of it, and would be painted if the video were
  // drawn at the wrong place. The film's own colours are not fixed here, so its point only has to
  // differ from empty.
  const [canvas, video, beside] = await colorsAt(session, [0, {}], [120, 10], [120, 70], [50, 70])
  expect(canvas).toBe(red)
  expect(video).not.toBe(clear)
  expect(beside).toBe(clear)
})

/**
 * A small substitute for the package. Both entry modules import the same core and export it, which
 * lets a scene see whether that core was loaded once or twice.
 */
const GSAP_PACKAGE: Readonly<Record<string, string>> = {
  'index.js': "import { core } from './gsap-core.js'\nexport const gsap = core\nexport default core",
  'gsap-core.js': "export const core = { color: () => 'red' }",
  'SplitText.js': "import { core } from './gsap-core.js'\nexport const SplitText = core",
}

// Each script paints the point at 150, 80 red only if its library works. The three.js scene turns
// blue when an addon is missing in effect, and clamping 7 to the range 0 to 1 must give 1. The
// paragraph that html-to-image copies is 45 pixels high, so red at height 80 can only come from
// the copy below it. The GSAP scene is red only if both imports yield the identical object, that
// is, share one core module.
it.each<[GraphicScene['libraries'], string]>([
  [
    ['three'],
    `import * as THREE from 'three'
     import { RoomEnvironment } from 'three/addons/environments/RoomEnvironment.js'
     import { EffectComposer } from 'three/addons/postprocessing/EffectComposer.js'
     const renderer = new THREE.WebGLRenderer()
     renderer.setSize(160, 90)
     document.body.append(renderer.domElement)
     renderer.setClearColor(new RoomEnvironment().isScene && new EffectComposer(renderer) ? 'red' : 'blue')
     function renderGraphicFrame() { renderer.render(new THREE.Scene(), new THREE.Camera()) }`,
  ],
  [
    ['animejs'],
    `import { utils } from 'animejs'
     document.body.style.background = utils.clamp(7, 0, 1) === 1 ? 'red' : 'blue'`,
  ],
  [
    ['html-to-image'],
    `import { toPng } from 'html-to-image'
     const original = document.querySelector('p')
     original.style.cssText = 'margin: 0; height: 45px; background: red'
     const copy = new Image()
     copy.src = await toPng(original)
     document.body.append(copy)`,
  ],
  [
    ['gsap', 'gsap/SplitText'],
    `import gsap from 'gsap'
     import { SplitText } from 'gsap/SplitText'
     document.body.style.background = SplitText === gsap ? gsap.color() : 'blue'`,
  ],
])('draws with the script libraries %j', async (libraries, javascript) => {
  const scene = { html: '<p></p>', libraries, javascript }
  // The reader gets a path and looks up the part after "gsap/" in the substitute package; a name
  // not found there gives undefined.
  const files = await sceneLibraryFiles(scene, async (path) => GSAP_PACKAGE[path.split('gsap/')[1]!])
  const session = await openScene(scene, files)
  expect(await colorsAt(session, [0, {}], [150, 80])).toEqual([red])
})

it('says what a scene can do without GSAP', async () => {
  // This reader finds no file at all, which must end in a message that names the missing library.
  const files = sceneLibraryFiles({ html: '', javascript: '', libraries: ['gsap'] }, async () => undefined)
  await expect(files).rejects.toThrow('GSAP does not come with the studio.')
})

it('shows a whole document by the words of its own page', async () => {
  // The page turns lime only if its head script ran first and its listener then saw the state
  // "interactive". With another order, or without the DOMContentLoaded event, the red of the style
  // sheet stays.
  const session = await openScene({
    html: `<!DOCTYPE html><html><head><style>body { background: red } .done { background: #00ff00 }</style>
      <script>window.order = ['head']</script></head>
      <body><script>document.addEventListener('DOMContentLoaded', () => {
        order.push(document.readyState)
        if (order.join() === 'head,interactive') document.body.className = 'done'
      })</script></body></html>`,
  })
  expect(await colorsAt(session, [0, {}], [5, 5])).toEqual([lime])
})

it('gives the scene no way out of its page', async () => {
  // The script tries every entry in turn and notes the names of those that succeed. An entry
  // counts as refused when it throws or rejects; those that wait for a message give up after 500
  // ms. The origin is filled in by the test, so the requests aim at the server that serves the
  // test itself. The entry that overwrites prototype methods leaves them overwritten for the
  // entries after it.
  const session = await openScene({
    html: '<p></p>',
    javascript: `const page = "<script>parent.postMessage(0, '*')</script>"
      const ways = {
        parent: () => parent.document.title,
        storage: () => localStorage.length,
        cookies: () => document.cookie,
        network: () => fetch('${location.origin}/favicon.ico'),
        script: () => import('${location.origin}/code-layer.html'),
        worker: () => answered(new Worker(URL.createObjectURL(new Blob(['postMessage(0)'])))),
        peers: () => new RTCPeerConnection(),
        markup: () => {
          document.body.innerHTML = '<iframe srcdoc="' + page + '"></iframe>'
          return answered(window)
        },
        blank: () => {
          const frame = document.createElement('iframe')
          document.body.append(frame)
          return new frame.contentWindow.RTCPeerConnection()
        },
        frame: () => {
          const frame = document.createElement('iframe')
          frame.srcdoc = page
          document.body.append(frame)
          return answered(window)
        },
        attribute: () => {
          document.body.append(frameByAttribute())
          return answered(window)
        },
        shadow: () => {
          const host = document.createElement('div')
          host.attachShadow({ mode: 'closed' }).append(frameByAttribute())
          document.body.append(host)
          return answered(window)
        },
        clone: () => {
          const host = document.createElement('div')
          host.attachShadow({ mode: 'open', clonable: true })
          const clone = host.cloneNode(true)
          document.body.append(clone)
          clone.shadowRoot.append(frameByAttribute())
          return answered(window)
        },
        overwritten: () => {
          Element.prototype.remove = () => {}
          Document.prototype.querySelectorAll = () => []
          document.body.append(frameByAttribute())
          return answered(window)
        },
        window: () => { if (!open('about:blank')) throw new Error('refused') },
      }
      const frameByAttribute = () => {
        const attribute = document.createAttribute('srcdoc')
        attribute.value = page
        const frame = document.createElement('iframe')
        frame.setAttributeNode(attribute)
        return frame
      }
      const answered = (target) => new Promise((resolve, reject) => {
        target.addEventListener('message', resolve)
        target.addEventListener('error', reject)
        setTimeout(reject, 500)
      })
      const found = []
      for (const [name, way] of Object.entries(ways)) {
        try { await way(); found.push(name) } catch {}
      }
      window.renderGraphicFrame = () => { throw new Error('Reached: ' + found) }`,
  })
  // The scene reports its findings through the error of its frame. An empty list turns into an
  // empty text, so nothing may stand between "Reached:" and the full stop.
  await expect(session.image(0, {})).rejects.toThrow('Graphic source error: Frame 0: Reached:. Correct')
})

it('draws ahead on up to three pages, which all show the same', async () => {
  // The script draws its random number once as the page starts and uses it as the green part, with
  // the frame number as the red part. Pages can only agree if they all get the same random number.
  const session = await openScene({
    javascript: `const chance = Math.floor(Math.random() * 256)
      function renderGraphicFrame({ frame }) {
        document.body.style.background = 'rgb(' + frame + ' ' + chance + ' 0)'
      }`,
  })
  const [first] = await colorsAt(session, [0, {}], [5, 5])
  const frames = [1, 2, 3]
  // Asking for three frames at the same time makes the pool open further pages instead of drawing
  // them one after another.
  await Promise.all(frames.map((frame) => session.warm(frame, {})))
  const colors = await Promise.all(frames.map((frame) => colorsAt(session, [frame, {}], [5, 5])))
  // For frame 2 the expected colour is "02" followed by everything after the red digits of frame
  // 0. This works for frame numbers of one digit.
  expect(colors.flat()).toEqual(frames.map((frame) => `0${frame}${first!.slice(2)}`))
  expect(document.querySelectorAll('[data-quobrix-code-layers] iframe')).toHaveLength(3)
})

it('replaces a page that hangs, and goes on', async () => {
  // Frame 3 loops without end and blocks its page, so no script inside can report it. The short
  // deadline keeps the test from waiting for the default of 30 seconds.
  const session = await openScene(
    { javascript: 'function renderGraphicFrame({ frame }) { while (frame === 3); }' },
    [],
    { frameDeadlineMs: 1500 },
  )
  const hung = session.image(3, {})
  // Asked for before the hanging frame has failed, so it has to get past that frame in the queue
  // of the session.
  const next = session.image(4, {})
  await expect(hung).rejects.toThrow('Graphic frame 3 did not render after a restart.')
  expect((await next).width).toBe(160)
})

it('lets go of a frame that nobody waits for, and holds up no other', async () => {
  const session = await openScene({
    controls: [{ id: 'title', label: 'Title', kind: 'text', default: '' }],
    javascript: 'function renderGraphicFrame({ controls }) { while (controls.title === "loop"); }',
  })
  const calledOff = new AbortController()
  // The sixth argument names who asks and carries the signal that calls off this one frame, not
  // the session.
  const asker = { itemId: 'chart', signal: calledOff.signal }
  const hung = session.image(0, { title: 'loop' }, undefined, undefined, undefined, asker)
  // This frame loops too, but nobody calls it off. Its rejection comes only later and is caught
  // here, so that it does not count as unhandled.
  const alsoHung = session.image(1, { title: 'loop' }).catch(() => {})
  setTimeout(() => calledOff.abort(), 500)
  await expect(hung).rejects.toThrow('aborted')
  // The second frame is still looping at this point. This one comes through because the queue
  // waits only a limited time for the call before it.
  expect((await session.image(0, { title: 'back' })).width).toBe(160)
  session.close()
  // Closing ends the looping frame; waiting for it keeps it from outliving the test.
  await alsoHung
})

it('draws on fresh pages once the browser lost the canvases of the others', async () => {
  // A page leaves its canvas red on its first frame. If it is asked for frame 9 later on, it
  // clears the canvas and sends the events of a loss itself, both from the canvas of the scene and
  // from the capture canvas. A fresh page counts frame 9 as its first and shows red again.
  const session = await openScene({
    html: '<canvas></canvas>',
    javascript: `const canvas = document.querySelector('canvas')
      const context = canvas.getContext('2d')
      context.fillStyle = 'red'
      context.fillRect(0, 0, 300, 150)
      let drawn = 0
      function renderGraphicFrame({ frame }) {
        if (drawn++ === 0 || frame !== 9) return
        context.reset()
        canvas.dispatchEvent(new Event('webglcontextlost', { bubbles: true }))
        document.getElementById('quobrix-capture').dispatchEvent(new Event('contextlost'))
      }`,
  })
  const frames = [0, 1, 2]
  // Drawing three frames at once gives the pages their first frame, so frame 9 then meets a page
  // that simulates the loss.
  await Promise.all(frames.map((frame) => session.warm(frame, {})))
  for (const frame of [...frames, 9]) expect(await colorsAt(session, [frame, {}], [5, 5])).toEqual([red])
  // One page is left: the loss did away with the others too, not just with the one that reported
  // it.
  expect(document.querySelectorAll('[data-quobrix-code-layers] iframe')).toHaveLength(1)
})

describe('refuses a scene', () => {
  // These scenes already fail while opening, before any frame is asked for. The one that leaves
  // its page waits on a promise that never settles, so the start can only end by noticing the
  // departure. The dots after "No luck" shrink to the one full stop of the message.
  it.each<[string, Partial<GraphicScene>, string]>([
    ['with a broken picture', { html: '<img src="assets/none.png">' }, 'A required image did not load'],
    [
      'that leaves its page',
      { javascript: 'location.href = "about:blank"; await new Promise(() => {})' },
      'The scene left its page',
    ],
    ['with a failing script', { javascript: 'throw new Error("No luck...")' }, 'error: No luck. Correct'],
  ])('%s', async (_, fields, message) => {
    await expect(openScene(fields)).rejects.toThrow(message)
  })
})

it('changes parts for one frame and tells where they lie', async () => {
  const boxes: unknown[] = []
  const session = await openScene(
    {
      html: '<b id="part"></b>',
      css: '#part { position: absolute; width: 20px; height: 20px; background: red }',
    },
    [],
    { onBoxes: (found) => boxes.push(...found) },
  )
  // Doubling the 20 pixel square around its centre and moving it by 60 makes it cover 50 to 90
  // across and reach down to 30. The second and third points lie just inside two of its edges, and
  // the first lies where it was before.
  const parts = { part: { x: 60, scale: 2, background: '#0000ff' } }
  const places: [number, number][] = [
    [5, 5],
    [52, 5],
    [88, 28],
  ]
  expect(await colorsAt(session, [0, {}, undefined, undefined, parts], ...places)).toEqual([
    clear,
    blue,
    blue,
  ])
  const look = { color: 'rgb(0, 0, 0)', background: 'rgb(0, 0, 255)' }
  // The reported box keeps the place and size from before the move and the scaling, but has the
  // changed background.
  expect(boxes).toEqual([{ id: 'part', x: 0, y: 0, width: 20, height: 20, ...look }])
  // Without the fifth argument the square is back in place and red, so the change held for one
  // frame only.
  expect(await colorsAt(session, [0, {}], ...places)).toEqual([red, clear, clear])
})

it('waits with its first picture until the browser has laid out its page', async () => {
  const host = document.querySelector<HTMLElement>('[data-quobrix-code-layers]')!
  // Nothing inside a host with display none gets a layout. The timer shows it again after 300 ms,
  // while the scene is being opened.
  host.style.display = 'none'
  setTimeout(() => host.style.removeProperty('display'), 300)
  const session = await openScene({ html: '<div style="width: 40px; height: 40px; background: red"></div>' })
  expect(await colorsAt(session, [0, {}], [10, 10])).toEqual([red])
})

it('draws what canvases leave out: filtered backdrops, and depth', async () => {
  const session = await openScene({
    html: `<div id="below"></div><div id="glass"></div>
      <div id="space"><i style="transform: translateZ(9px); background: red"></i><i style="background: blue"></i></div>`,
    css: `div, i { position: absolute; width: 40px; height: 40px }
      #below { background: red }
      #glass { left: 20px; backdrop-filter: hue-rotate(120deg) saturate(9) }
      #space { left: 100px; transform-style: preserve-3d }`,
  })
  // The second point lies where the glass covers the red square; the filter must turn it green,
  // and the pattern leaves the exact strength open. At the third point the blue element comes
  // later in the markup and would hide the red one if its 9 pixels of depth were ignored.
  const [plain, filtered, nearest] = await colorsAt(session, [0, {}], [10, 20], [30, 20], [120, 20])
  expect([plain, nearest]).toEqual([red, red])
  expect(filtered).toMatch(/^00..00ff$/)
})
