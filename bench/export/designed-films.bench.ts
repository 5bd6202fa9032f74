/*
 * Renders films full of design and holds each against a yardstick: the slide show against ffmpeg,
 * the other two against the bare film that lies under them. Photos, music and the film are made
 * and imported once at the start, and the runs find them by their place in `ids`. Each run makes
 * its projects, times the renders one after the other and hands both times to `compare`, which
 * prints the ratio and adds to `faults` when it is over the limit. Only the renders are timed, not
 * the making of projects.
 */
import { join } from 'node:path'
import { afterAll, expect } from 'vitest'
import { openTerminal } from '../../e2e/terminal'
import { faults, runOnce } from '../run-once'

/**
 * Aims without a graphics card: a slide show of large photos takes at most 1.2 times as long as ffmpeg does, and titles
 * that glow, shapes with motion blur and solid letters at most 10 times as long as the film below them. Five films and
 * photos that are cut, blended, frosted and tilted at once take at most 20 times as long. It needs a build.
 */
const MOST_OF_FFMPEG = 1.2
const MOST_OF_GROUND = 10
const MOST_OF_GROUND_LAYERED = 20
const FPS = 30
const SIZE = '1920x1080'
const PHOTOS = 8
const PHOTO_SECONDS = 2.5
const FADE_SECONDS = 0.5
/** In turns; the other film fades, which takes ffmpeg as long. */
const PRESENTATIONS = ['fade', 'wipe', 'slide', 'cover', 'zoomThrough']
const DESIGN_SECONDS = 10

process.env.QUOBRIX_STUDIO_SOFTWARE_GPU = '1'
const { folder, engine, makeFile, importAll, close } = openTerminal()
const library = ['--workspace', 'library']
afterAll(close)

const photos = Array.from({ length: PHOTOS }, (_, at) => `photo-${at}.jpg`)
for (const [at, file] of photos.entries()) {
  // Each photo starts at another scale, from 3 down to 0.375, so no two are alike.
  const picture = `mandelbrot=size=3000x2000:start_scale=${3 / (at + 1)}`
  makeFile(file, ['-f', 'lavfi', '-i', picture, '-frames:v', '1', '-q:v', '2'])
}
makeFile('music.mp3', ['-f', 'lavfi', '-i', 'sine=330', '-t', `${PHOTOS * PHOTO_SECONDS}`])
// An export copies a film that shows from end to end.
const ground = ['-f', 'lavfi', '-i', `testsrc2=size=${SIZE}:rate=${FPS}`, '-t', `${DESIGN_SECONDS + 1}`]
makeFile('ground.mp4', [...ground, '-pix_fmt', 'yuv420p', '-preset', 'veryfast'])
/**
 * The order matters: 0 to 7 are the photos, `ids[PHOTOS]` is the music and the last is the film.
 */
const ids = await importAll([...photos, 'music.mp3', 'ground.mp4'])

runOnce('a slide show of large photos', async () => {
  // 75 frames, so the photos start at 0, 75 and so on up to 525, and the show has 600. Other
  // values must give whole frames here and for the fade.
  const length = PHOTO_SECONDS * FPS
  const shown = photos.map((_, at) => ({ $ref: `photo-${at}#/id` }))
  // Each photo grows by a fifth while it shows, and 1920 × 1280 keeps its shape of 3 to 2.
  // slidesWithFfmpeg zooms at the same pace. In the transitions `at` starts from 0 although the
  // first photo is left out, so `shown[at]` is the photo to the left of `rightClipId`. Seven
  // transitions go once through the five presentations and then take the first two again.
  await makeProject('slides', [
    ...photos.map((_, at) => ({
      op: 'addClip',
      callerId: `photo-${at}`,
      mediaId: ids[at],
      from: at * length,
      durationInFrames: length,
    })),
    ...shown.flatMap((itemId) => [
      ...keys(itemId, 'width', [1920, 2304], length),
      ...keys(itemId, 'height', [1280, 1536], length),
    ]),
    ...shown.slice(1).map((rightClipId, at) => ({
      op: 'addTransition',
      durationInFrames: FADE_SECONDS * FPS,
      presentation: PRESENTATIONS[at % PRESENTATIONS.length],
      leftClipId: shown[at],
      rightClipId,
    })),
    { op: 'addClip', mediaId: ids[PHOTOS], from: 0, sourceRange: [0, PHOTOS * PHOTO_SECONDS] },
  ])
  const own = await secondsOf(() => render('slides'))
  // ffmpeg starts only after the own render is done, so the two don't compete for the processor.
  compare('slides', own, await secondsOf(slidesWithFfmpeg), MOST_OF_FFMPEG)
})

runOnce('titles, moving shapes and solid letters', async () => {
  const length = DESIGN_SECONDS * FPS
  const film = { op: 'addClip', mediaId: ids.at(-1), from: 0, sourceRange: [0, DESIGN_SECONDS] }
  const title = { op: 'addText', from: 0, durationInFrames: length, fontSize: 140 }
  const glow = { color: '#40a0ff', opacity: 0.8, size: 40, spread: 10 }
  // Each shape gets a track of its own, the circle 150 above the middle and the star 150 below.
  // The keyframes move both across the picture, as motion blur shows only on what moves.
  const shapes = ['circle', 'star'].flatMap((shapeType, at) => [
    { op: 'addTrack', callerId: `track-${at}`, kind: 'video' },
    {
      op: 'addItem',
      callerId: shapeType,
      item: {
        type: 'shape',
        label: shapeType,
        shapeType,
        trackId: { $ref: `track-${at}#/trackId` },
        from: 0,
        durationInFrames: length,
        fillColor: '#e02050',
        motionBlur: true,
        transform: { x: 0, y: 300 * at - 150, width: 300, height: 300, rotation: 0, opacity: 1 },
      },
    },
    ...keys({ $ref: `${shapeType}#/id` }, 'x', [-700, 700], length),
  ])
  // The film alone. What the second project takes beyond it is the cost of the design.
  await makeProject('ground', [film])
  // An edit that refers to a `callerId` stands after the one that gives it, here and in the
  // project of the next run.
  await makeProject('designed', [
    film,
    ...shapes,
    { ...title, callerId: 'glowing', text: 'Harbour' },
    { op: 'updateItem', id: { $ref: 'glowing#/id' }, updates: { layerStyles: { outerGlow: glow } } },
    { op: 'addEffect', itemId: { $ref: 'glowing#/id' }, gpuEffectType: 'gpu-glow' },
    { ...title, callerId: 'solid', text: 'at dawn' },
    { op: 'updateItem', id: { $ref: 'solid#/id' }, updates: { threeD: true, extrusion: { depth: 40 } } },
    ...keys({ $ref: 'solid#/id' }, 'rotationY', [-40, 40], length),
  ])
  const bare = await secondsOf(() => render('ground'))
  compare('designed', await secondsOf(() => render('designed')), bare, MOST_OF_GROUND)
})

runOnce('a matte, a mask, frosted glass, a blend mode and pictures before a camera', async () => {
  const length = DESIGN_SECONDS * FPS
  const film = { op: 'addClip', mediaId: ids.at(-1), from: 0, sourceRange: [0, DESIGN_SECONDS] }
  // Puts one more layer on top and changes it at once. Its sound is off, so the film is heard once
  // however many layers repeat it.
  const over = (callerId: string, updates: object, media: object = film) => [
    { ...media, callerId, audio: false },
    { op: 'updateItem', id: { $ref: `${callerId}#/id` }, updates },
  ]
  const path = [
    [0.1, 0.1],
    [0.5, 0.1],
    [0.3, 0.6],
  ].map((position) => ({ position }))
  const picture = { op: 'addClip', mediaId: ids[0], from: 0, durationInFrames: length }
  const place = { rotation: 0, opacity: 1 }
  const camera = { type: 'camera', label: 'camera', camera: {}, from: 0, durationInFrames: length }
  const title = { op: 'addText', from: 0, durationInFrames: length, fontSize: 200 }
  // The matte needs two layers: `matted` is the film again, and the alpha of `letters` decides
  // where it shows. The picture that turns is marked `threeD` and the camera gets a track of its
  // own.
  await makeProject('layered', [
    film,
    ...over('blended', {
      blendMode: 'hue',
      transform: { ...place, x: 600, y: 250, width: 640, height: 360 },
    }),
    ...over('masked', { masks: [{ id: 'mask', mode: 'add', feather: 30, path }] }),
    { ...film, callerId: 'matted', audio: false },
    { ...title, callerId: 'letters', text: 'Harbour' },
    {
      op: 'updateItem',
      id: { $ref: 'matted#/id' },
      updates: { trackMatte: { itemId: { $ref: 'letters#/id' }, mode: 'alpha' } },
    },
    { ...title, callerId: 'glass', text: 'at dawn' },
    {
      op: 'updateItem',
      id: { $ref: 'glass#/id' },
      updates: { layerStyles: { backgroundBlur: { size: 30 }, fillOpacity: 0.3 } },
    },
    ...over(
      'tilted',
      { threeD: true, transform: { ...place, x: -500, y: 250, width: 600, height: 400 } },
      picture,
    ),
    ...keys({ $ref: 'tilted#/id' }, 'rotationY', [-40, 40], length),
    { op: 'addTrack', callerId: 'track', kind: 'video' },
    { op: 'addItem', callerId: 'camera', item: { ...camera, trackId: { $ref: 'track#/trackId' } } },
  ])
  // A bare film of its own, so that this run doesn't depend on the one before.
  await makeProject('under', [film])
  const bare = await secondsOf(() => render('under'))
  compare('layered', await secondsOf(() => render('layered')), bare, MOST_OF_GROUND_LAYERED)
})

/**
 * Made for a first and a last value: with a length of 300 they fall on frames 0 and 299, the last
 * one that shows. A third value would land beyond the end.
 */
function keys(itemId: object, property: string, values: readonly number[], length: number): object[] {
  const place = { op: 'addKeyframe', itemId, property }
  return values.map((value, at) => ({ ...place, frame: at * (length - 1), value }))
}

async function makeProject(name: string, edits: readonly object[]): Promise<void> {
  const file = `${name}.json`
  await engine('project', 'create', '--preset', '16:9', '--fps', `${FPS}`, '--out', file)
  const { output } = await engine('edit', JSON.stringify(edits), '--project', file, '--in-place', ...library)
  // Stops the run if an edit was refused, before a film that lacks something is timed.
  expect(output).toMatchObject({ ok: true })
}

async function render(name: string): Promise<void> {
  const film = ['--resolution', SIZE, '--out', `${name}.mp4`]
  expect(await engine('render', `${name}.json`, ...film, ...library)).toMatchObject({ exit: 0 })
}

function slidesWithFfmpeg(): void {
  // 90 frames, half a second more than a photo's own 75, so that it lasts through the fade into
  // the next.
  const frames = (PHOTO_SECONDS + FADE_SECONDS) * FPS
  const middle = "x='(iw-iw/zoom)/2':y='(ih-ih/zoom)/2'"
  // Cuts the photo to 16 to 9 first, then makes all its frames from the single picture. The zoom
  // reaches 1.2 after 75 frames and goes on at that pace during the fade.
  const zoom = `crop=3000:1688,zoompan=z='1+.2*on/${PHOTO_SECONDS * FPS}':${middle}:d=${frames}:s=${SIZE}:fps=${FPS}`
  const seconds = PHOTOS * PHOTO_SECONDS
  const parts = photos.map((_, at) => {
    // Fades are centred on the change, so the second photo starts at 2.25 s instead of 2.5 and
    // covers the first fully at 2.75, before that one ends at 3. The first would start at −0.25
    // and is held at 0.
    const start = Math.max(0, at * PHOTO_SECONDS - FADE_SECONDS / 2)
    const fade = at > 0 ? `,format=yuva420p,fade=in:d=${FADE_SECONDS}:alpha=1` : ''
    return `[${at}]${zoom},setsar=1${fade},setpts=PTS+${start}/TB[photo${at}]`
  })
  // Lays the photos one over another, from the plain `film0` up to `film8`, which is the one
  // written. `eof_action=pass` drops a photo once it has ended; otherwise its last frame would
  // stay.
  const joins = photos.map((_, at) => `[film${at}][photo${at}]overlay=eof_action=pass[film${at + 1}]`)
  const graph = [`color=size=${SIZE}:rate=${FPS}:d=${seconds}[film0]`, ...parts, ...joins]
  const inputs = photos.flatMap((file) => ['-i', join(folder, file)])
  // The music follows the photos, so its input has the number PHOTOS. `-t` cuts at 20 s, as the
  // last photo would run on to 20.25.
  makeFile('slides-ffmpeg.mp4', [
    ...[...inputs, '-i', join(folder, 'music.mp3')],
    ...['-filter_complex', graph.join(';')],
    ...['-map', `[film${PHOTOS}]`, '-map', `${PHOTOS}:a`, '-t', `${seconds}`],
  ])
}

async function secondsOf(run: () => unknown): Promise<number> {
  const startedAt = performance.now()
  await run()
  return (performance.now() - startedAt) / 1000
}

function compare(name: string, own: number, other: number, most: number): void {
  const times = own / other
  console.info(`${name}: ${own.toFixed(1)} s, × ${times.toFixed(1)} of ${other.toFixed(1)} s`)
  // A time right at the limit passes. The excess is noted rather than thrown, so the rest of the
  // run goes on.
  if (times > most) faults.push(`${name} takes ${times.toFixed(1)} times as long, at most ${most}`)
}
