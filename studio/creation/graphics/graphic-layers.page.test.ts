/*
 * Renders whole compositions with graphic clips in them and compares single pixels, to show how
 * scenes work together with the timeline, other layers, sounds and the part box cache. Each test
 * makes its scenes with makeGraphic, which files the source under a revision; the scene port looks
 * it up there when the renderer asks for a frame. Films are opened through openFilm, which notes
 * them for disposal after the test.
 */
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import { afterEach, beforeAll, expect, it } from 'vitest'
import type { GraphicItem, TimelineItem } from '@/document/records'
import type { ExportComposition } from '@/media/records'
import { FRAME, makeComposition, makeSolid } from '@/render/frame/frame-fixture'
import { openTestRenderer, type TestRenderer } from '@/render/frame/renderer-fixture'
import { partBoxCache } from '@/render/layers/part-box-cache'
import { renderPorts } from '@/render/ports'
import { makeScene } from '@/storage/workspace/scene-fixture'
import { getGraphicFrame } from './graphic-frames'
import { graphicPorts } from './ports'

/**
 * By revision; filled by makeGraphic and read by the port below.
 */
const scenes = new Map<string, GraphicScene>()
const open: TestRenderer[] = []

beforeAll(() => {
  // Connects the renderer to the real frame source, while only the reading of stored scenes is
  // replaced.
  renderPorts.getGraphicFrame = getGraphicFrame
  graphicPorts.readScene = async ({ revision }) => ({ source: scenes.get(revision)!, assets: [] })
})

afterEach(() => {
  // Splicing empties the list as it is walked, so no renderer is disposed again after the next
  // test.
  for (const { orchestrator } of open.splice(0)) orchestrator.dispose()
})

/** Over the whole frame, above all else. */
function makeGraphic(source: Partial<GraphicScene>, fields: Partial<GraphicItem> = {}): TimelineItem {
  const scene = makeScene({ ...FRAME, ...source })
  // Nothing is ever removed from the map, so its size gives each scene a number of its own. Frame
  // sources are kept by project and revision, and a repeated number would show an earlier scene.
  const revision = String(scenes.size).padStart(64, '0')
  scenes.set(revision, scene)
  const { version, kind, name, width, height, fps, durationFrames, controls, backgroundInput } = scene
  // The clip's ID is "graphic" unless the fields say otherwise; tests with several graphics have
  // to rename them.
  return makeSolid('graphic', '', {
    type: 'graphic',
    trackId: 'V2',
    values: {},
    scene: {
      version,
      kind,
      name,
      width,
      height,
      fps,
      durationFrames,
      controls,
      backgroundInput,
      projectId: 'film',
      revision,
      assetIds: [],
    },
    sourceWidth: width,
    sourceHeight: height,
    ...fields,
  })
}

async function openFilm(
  items: TimelineItem[],
  mode: 'preview' | 'export' = 'export',
  fields: Partial<ExportComposition> = {},
): Promise<TestRenderer> {
  const composition = makeComposition(items, { colorBlending: 'srgb', backgroundColor: '#000000', ...fields })
  // Exports are strict about media and previews are not, which the last test relies on for a scene
  // that fails.
  const renderer = await openTestRenderer(composition, { mode, strictMedia: mode === 'export' })
  open.push(renderer)
  return renderer
}

const [red, lime, blue] = [
  [255, 0, 0, 255],
  [0, 255, 0, 255],
  [0, 0, 255, 255],
]

it.each(['preview', 'export'] as const)('plays in the %s at the pace of its clip', async (mode) => {
  const graphic = makeGraphic(
    {
      html: '<div></div>',
      css: `div { width: 20px; height: 180px; background: #00ff00; animation: go 2s linear both }
        @keyframes go { to { translate: 300px } }`,
    },
    { speed: 2 },
  )
  // The bar is 20 pixels wide and travels 300 in two seconds. At frame 0 it covers x 10. At frame
  // 15 it is halfway, one second into the scene thanks to speed 2, and covers 150 to 170, so x 160
  // is lime.
  const film = await openFilm([makeSolid('below', '#0000ff'), graphic], mode)
  expect(await film.pixelsAt(0, [10, 90], [160, 90])).toEqual([lime, blue])
  expect(await film.pixelsAt(15, [10, 90], [160, 90])).toEqual([blue, lime])
})

it('plays the beats of a sound to a scene when they are heard', async () => {
  const graphic = makeGraphic(
    {
      html: '<div></div>',
      css: 'div { width: 20px; height: 20px }',
      javascript: `function renderGraphicFrame({ time, inputs: { beats } }) {
        const isBeat = beats.beats.some((beat) => Math.abs(beat - time) < 0.01)
        document.querySelector('div').style.background = isBeat ? '#00ff00' : '#ff0000'
      }`,
    },
    { sceneInputs: { beats: { itemId: 'song', bpm: 60, beats: [0.5, 1, 1.5], downbeats: [0.5] } } },
  )
  // From a second into its sound, heard from frame 10 on.
  const song = { id: 'song', type: 'audio', trackId: 'A1', from: 10, durationInFrames: 50 }
  const film = await openFilm([
    graphic,
    { ...song, label: '', sourceStart: 30, sourceFps: 30 } as TimelineItem,
  ])
  // Frame 10 plays second 1 of the sound, which is a beat. Frame 15 is a sixth of a second later,
  // between beats, and frame 25 reaches the beat at 1.5. The beat at 0.5 lies before the part that
  // is heard.
  expect(await film.pixelsAt(10, [10, 10])).toEqual([lime])
  expect(await film.pixelsAt(15, [10, 10])).toEqual([red])
  expect(await film.pixelsAt(25, [10, 10])).toEqual([lime])
})

it('tells where the parts of a scene lie while somebody follows them', async () => {
  const graphic = makeGraphic({
    html: '<b id="title">Dusk</b>',
    css: '#title { position: absolute; left: 20px; top: 10px; width: 60px; height: 30px }',
  })
  const { revision } = (graphic as GraphicItem).scene
  const parts = { title: { text: 'Dawn', color: '#ffffff' } }
  // Shares the scene and its revision but has other part edits, so boxes kept by revision alone
  // would mix the two clips up.
  const copy = { ...graphic, id: 'copy', parts } as TimelineItem
  const film = await openFilm([graphic, copy], 'preview')
  await film.pixelsAt(0, [0, 0])
  // Nobody has subscribed yet, so drawing frame 0 leaves no boxes behind.
  expect(partBoxCache.get(graphic.id, revision, '0')).toBeUndefined()
  // An empty listener is enough: having a subscriber is what makes the boxes get collected.
  const stop = partBoxCache.subscribe(() => {})
  await film.pixelsAt(5, [0, 0])
  stop()
  const box = { id: 'title', x: 20, y: 10, width: 60, height: 30, background: 'rgba(0, 0, 0, 0)' }
  expect(partBoxCache.get(graphic.id, revision, '5')).toEqual([
    { ...box, text: 'Dusk', color: 'rgb(0, 0, 0)' },
  ])
  // Text and color are those after the clip's edits, with the color in the computed form that the
  // browser reports.
  const white = { ...box, text: 'Dawn', color: 'rgb(255, 255, 255)' }
  expect(partBoxCache.get('copy', revision, '5')).toEqual([white])
})

it('gives a scene the picture under it, upright in its own pixels, and the boxes that it follows', async () => {
  const graphic = makeGraphic(
    {
      width: 180,
      height: 180,
      backgroundInput: 'composition',
      html: '<canvas width="180" height="180"></canvas><i></i>',
      css: 'i { position: absolute; width: 10px; height: 10px; background: #00ff00 }',
      javascript: `function renderGraphicFrame({ background, inputs: { track } }) {
        const { data } = background
        for (let at = 0; at < data.length; at += 4) [data[at], data[at + 2]] = [data[at + 2], data[at]]
        document.querySelector('canvas').getContext('2d').putImageData(background, 0, 0)
        const { style } = document.querySelector('i')
        style.left = track.x - 5 + 'px'
        style.top = track.y - 5 + 'px'
      }`,
    },
    {
      sceneInputs: { track: { itemId: 'followed' } },
      transform: { x: 0, y: 0, width: 180, height: 180, rotation: 90, opacity: 1 },
    },
  )
  // Its place counts from the middle of the frame, so it is centred on 200, 150 and reaches from
  // 180 to 220 across. The scene's green mark covers the centre. At 186, beside the mark, the red
  // square shows as blue, and at 160, 40 the blue ground shows as red.
  const followed = makeSolid('followed', '#ff0000', { transform: { x: 40, y: 60, width: 40, height: 40 } })
  const film = await openFilm([makeSolid('below', '#0000ff'), followed, graphic])
  // Turned back on the frame, the scene's copy with red for blue lies where the original is.
  expect(await film.pixelsAt(0, [200, 150], [186, 150], [160, 40])).toEqual([lime, blue, red])
})

it('gives a scene the picture of another layer alone, once around a circle', async () => {
  const fields = {
    html: '<canvas width="320" height="180"></canvas>',
    javascript: `function renderGraphicFrame({ inputs: { matte } }) {
      const context = document.querySelector('canvas').getContext('2d')
      context.reset()
      if (matte) context.putImageData(matte, 100, 0)
      context.fillStyle = '#00ff00'
      context.fillRect(0, 0, 20, 180)
    }`,
  }
  const reader = (id: string, itemId: string) => ({
    ...makeGraphic(fields, { sceneInputs: { matte: { itemId } } }),
    id,
    trackId: id,
  })
  // Two and three read each other, and one reads two. Each scene draws a bar at its left edge and
  // what it reads 100 pixels further on, so one shows its own bar, that of two at 100 and that of
  // three at 200. Going round again would put another bar at 300; x 310 staying blue shows that
  // the circle is cut.
  const readers = [reader('three', 'two'), reader('two', 'three'), reader('one', 'two')]
  const film = await openFilm([makeSolid('below', '#0000ff'), ...readers])
  const places = [10, 110, 210, 310].map((x): [number, number] => [x, 90])
  expect(await film.pixelsAt(0, ...places)).toEqual([lime, lime, lime, blue])
})

it('paints a shape while it is on screen and is no layer itself, and leaves a scene that fails out of a preview', async () => {
  const paint = makeGraphic({ background: '#00ff00' }, { durationInFrames: 10, trackId: 'V0' })
  // Takes its paint from the graphic by ID. The graphic lasts 10 frames, so at frame 5 the shape
  // is lime and at 20 it is back to its own red.
  const shape = makeSolid('shape', '#ff0000', { htmlPaint: { itemId: 'graphic' } })
  const film = await openFilm([paint, shape])
  expect(await film.pixelsAt(5, [100, 90])).toEqual([lime])
  expect(await film.pixelsAt(20, [100, 90])).toEqual([red])
  // The shape is gone by frame 5 while its paint still runs. Blue shows that the paint isn't drawn
  // as a layer of its own.
  const brief = { ...shape, durationInFrames: 3 }
  const without = await openFilm([makeSolid('below', '#0000ff'), paint, brief])
  expect(await without.pixelsAt(5, [100, 90])).toEqual([blue])

  // The same failing scene is left out of a preview, with the reason recorded, but makes an export
  // reject.
  const broken = makeGraphic({ javascript: 'throw new Error("No luck")' })
  const preview = await openFilm([makeSolid('below', '#0000ff'), broken], 'preview')
  expect(await preview.pixelsAt(0, [100, 90])).toEqual([blue])
  expect(preview.orchestrator.getLeftOut()).toEqual([
    { itemId: 'graphic', reason: { message: expect.stringContaining('No luck') } },
  ])
  const strict = await openFilm([broken])
  await expect(strict.pixelsAt(0, [1, 1])).rejects.toThrow('No luck')
})
