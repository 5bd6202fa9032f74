/*
 * Makes the same two films twice, once with the engine's `render` and once with a single ffmpeg
 * graph, and prints how the times compare. For each film the sources and the project are made
 * first, outside the measured time; the benches then share the `seconds` map, which the closing
 * hook reads under the film's name and the same name with ` ffmpeg`. The edits in makeProject and
 * the graph in joinWithFfmpeg describe one film, so a change to one needs the same change in the
 * other.
 */
import { join } from 'node:path'
import { afterAll, bench, expect } from 'vitest'
import { openTerminal } from '../../e2e/terminal'

/**
 * Aim: films drawn without a graphics card take at most twice as long as the same ones made with ffmpeg. The first has two
 * clips with a crossfade of 1 s and a title; the second, in 1080p, also music and a graded clip, as films of people do. It
 * needs a build.
 */
const FEW = { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 }
const ONCE = { ...FEW, iterations: 1, warmupIterations: 0 }
const TITLE = 'Harbour at dawn'
const CROSSFADE = 1
const FPS = 30

interface Film {
  name: string
  size: string
  /** Each shows this many seconds. */
  clips: string[]
  clipSeconds: number
  isFinished: boolean
}

const FILMS: Film[] = [
  { name: 'short', size: '1280x720', clips: ['testsrc2', 'mandelbrot'], clipSeconds: 5, isFinished: false },
  {
    name: 'finished',
    size: '1920x1080',
    clips: ['testsrc2', 'mandelbrot', 'testsrc'],
    clipSeconds: 20,
    isFinished: true,
  },
]

// Set before any command runs, so that the films are drawn without a graphics card.
process.env.QUOBRIX_STUDIO_SOFTWARE_GPU = '1'
const { folder, engine, makeFile, importAll, close } = openTerminal()
const library = ['--workspace', 'library']
const seconds = new Map<string, number>()

for (const film of FILMS) {
  const { name, size } = film
  const sources = await makeSources(film)
  await makeProject(film, sources)
  const runs = film.isFinished ? ONCE : FEW
  const render = ['render', `${name}.json`, '--resolution', size, '--out', `${name}.mp4`, ...library]
  bench(
    `${name}: from the command line`,
    () => timed(name, async () => expect(await engine(...render)).toMatchObject({ exit: 0 })),
    runs,
  )
  bench(
    `${name}: the same film made with ffmpeg`,
    () => timed(`${name} ffmpeg`, () => joinWithFfmpeg(film, sources)),
    runs,
  )
}

afterAll(async () => {
  for (const { name } of FILMS) {
    const [own, other] = [seconds.get(name)!, seconds.get(`${name} ffmpeg`)!]
    console.info(`${name}: ${own.toFixed(1)} s, × ${(own / other).toFixed(1)} of ffmpeg`)
  }
  await close()
})

/** Keeps the shortest. */
async function timed(name: string, run: () => unknown): Promise<void> {
  const startedAt = performance.now()
  await run()
  const taken = (performance.now() - startedAt) / 1000
  // Warm-up runs count here too, since they call the same function.
  seconds.set(name, Math.min(taken, seconds.get(name) ?? taken))
}

/** Clips that reach a little further than they show, then the music. */
async function makeSources({ name, size, clips, clipSeconds, isFinished }: Film): Promise<string[]> {
  const files = clips.map((picture) => {
    const file = `${name}-${picture}.mp4`
    // Adds a second at each end: 7 s for a clip that shows 5. The crossfade needs pictures from
    // beyond the cut on both sides.
    const length = `${clipSeconds + 2 * CROSSFADE}`
    const input = ['-f', 'lavfi', '-i', `${picture}=size=${size}:rate=${FPS}`, '-t', length]
    makeFile(file, [...input, '-pix_fmt', 'yuv420p', '-preset', 'veryfast'])
    return file
  })
  if (!isFinished) return files
  makeFile('music.mp3', ['-f', 'lavfi', '-i', 'sine=330', '-t', `${clips.length * clipSeconds}`])
  return [...files, 'music.mp3']
}

async function makeProject({ name, clips, clipSeconds, isFinished }: Film, sources: string[]): Promise<void> {
  const file = `${name}.json`
  await engine('project', 'create', '--preset', '16:9', '--fps', `${FPS}`, '--out', file)
  // The ids are taken to come in the order of the sources: `ids[at]` is the clip at that place,
  // and the last one is the music if there is any.
  const ids = await importAll(sources)
  const shown = [CROSSFADE, CROSSFADE + clipSeconds]
  // Clips lie end to end: at frames 0 and 150 in the short film, at 0, 600 and 1200 in the
  // finished one. The `callerId` lets later edits of the same call refer to a clip whose id isn't
  // known yet.
  const placed = clips.map((_, at) => ({
    op: 'addClip',
    callerId: `clip-${at}`,
    mediaId: ids[at],
    from: at * clipSeconds * FPS,
    sourceRange: shown,
  }))
  // Built for both films but used for the finished one only. In the short one the last id would be
  // a clip, not music.
  const finish = [
    { op: 'addClip', mediaId: ids.at(-1), from: 0, sourceRange: [0, clips.length * clipSeconds] },
    {
      op: 'addEffect',
      itemId: { $ref: 'clip-1#/id' },
      gpuEffectType: 'gpu-color-wheels',
      params: { contrast: 1.1, temperature: 20, saturation: 10 },
    },
  ]
  const edits = [
    ...placed,
    {
      op: 'addTransition',
      durationInFrames: CROSSFADE * FPS,
      leftClipId: { $ref: 'clip-0#/id' },
      rightClipId: { $ref: 'clip-1#/id' },
    },
    { op: 'addText', text: TITLE, from: 15, durationInFrames: 75, fontSize: 90 },
    ...(isFinished ? finish : []),
  ]
  const { output } = await engine('edit', JSON.stringify(edits), '--project', file, '--in-place', ...library)
  expect(output).toMatchObject({ ok: true })
}

function joinWithFfmpeg({ name, clips, clipSeconds, isFinished }: Film, sources: string[]): void {
  // Shows from 0.5 to 3 s, like the text above with its 75 frames from frame 15. A colon or a
  // quote in TITLE would break the filter.
  const title = `drawtext=text=${TITLE}:fontsize=60:fontcolor=white:x=(w-tw)/2:y=(h-th)/2:enable='between(t,.5,3)'`
  const grade = isFinished ? 'eq=contrast=1.1:saturation=1.1,colorbalance=rm=.1,' : ''
  const half = CROSSFADE / 2
  // The parts overlap by the crossfade, centred on the cut. In the short film the first runs from
  // 1 to 6.5 s of its source; the second, from 0.5 to 6 s, is moved to 4.5 s. It fades in until
  // 5.5 s, around the cut at 5, and the whole lasts 10 s. The fade works on alpha, which is why
  // the format needs that plane. A third clip is simply joined on behind.
  const graph = [
    `[0]trim=${CROSSFADE}:${CROSSFADE + clipSeconds + half},setpts=PTS-STARTPTS,${title}[first]`,
    `[1]trim=${half}:${CROSSFADE + clipSeconds},setpts=PTS-STARTPTS,${grade}format=yuva420p,fade=in:d=${CROSSFADE}:alpha=1,setpts=PTS+${clipSeconds - half}/TB[second]`,
    `[first][second]overlay${clips.length > 2 ? `[joined];[2]trim=${CROSSFADE}:${CROSSFADE + clipSeconds},setpts=PTS-STARTPTS[third];[joined][third]concat` : ''}`,
  ]
  const inputs = sources.flatMap((file) => ['-i', join(folder, file)])
  // Later iterations find the file already there, and `-y` lets ffmpeg write over it.
  makeFile(`${name}-joined.mp4`, ['-y', ...inputs, '-filter_complex', graph.join(';')])
}
