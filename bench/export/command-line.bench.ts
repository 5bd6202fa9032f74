import { join } from 'node:path'
import { afterAll, bench, expect } from 'vitest'
import { openTerminal } from '../../e2e/terminal'

/**
 * Aim: a film of two clips with a crossfade of 1 s and a title, drawn without a graphics card, takes at most twice as
 * long as the same film made with ffmpeg. It needs a build.
 */
const RUNS = { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 }
const CLIP_FRAMES = 156
const TITLE = 'Harbour at dawn'
const PROJECT = ['--project', 'project.json', '--in-place', '--workspace', 'library']

process.env.QUOBRIX_STUDIO_SOFTWARE_GPU = '1'
const { folder, engine, makeFile, importAll, close } = openTerminal()
const sources = ['testsrc2', 'mandelbrot'].map((picture) => {
  const file = `${picture}.mp4`
  makeFile(file, ['-f', 'lavfi', '-i', `${picture}=size=1280x720:rate=30`, '-t', '6', '-pix_fmt', 'yuv420p'])
  return file
})
await engine('project', 'create', '--preset', '16:9', '--fps', '30', '--out', 'project.json')
const [first, second] = await importAll(sources)
const edits = [
  { op: 'addClip', callerId: 'first', mediaId: first, from: 0, sourceRange: [0, 5.2] },
  { op: 'addClip', callerId: 'second', mediaId: second, from: CLIP_FRAMES, sourceRange: [0.7, 5.9] },
  {
    op: 'addTransition',
    durationInFrames: 30,
    leftClipId: { $ref: 'first#/id' },
    rightClipId: { $ref: 'second#/id' },
  },
  { op: 'addText', text: TITLE, from: 15, durationInFrames: 75, fontSize: 90 },
]
await engine('edit', JSON.stringify(edits), ...PROJECT)

const seconds = { quobrix: [] as number[], ffmpeg: [] as number[] }

bench('from the command line', () => timed('quobrix', renderFilm), RUNS)
bench('the same film made with ffmpeg', () => timed('ffmpeg', joinWithFfmpeg), RUNS)

afterAll(async () => {
  const [own, other] = [Math.min(...seconds.quobrix), Math.min(...seconds.ffmpeg)]
  console.info(`${own.toFixed(1)} s, × ${(own / other).toFixed(1)} of ffmpeg`)
  await close()
})

async function timed(program: keyof typeof seconds, run: () => unknown): Promise<void> {
  const startedAt = performance.now()
  await run()
  seconds[program].push((performance.now() - startedAt) / 1000)
}

async function renderFilm(): Promise<void> {
  const film = ['--resolution', '1280x720', '--out', 'film.mp4', '--workspace', 'library']
  expect(await engine('render', 'project.json', ...film)).toMatchObject({ exit: 0 })
}

function joinWithFfmpeg(): void {
  const graph = [
    `[0]trim=0:5.7,drawtext=text=${TITLE}:fontsize=60:fontcolor=white:x=(w-tw)/2:y=(h-th)/2:enable='between(t,.5,3)'[first]`,
    '[1]trim=0.2:5.9,setpts=PTS-STARTPTS,format=yuva420p,fade=in:d=1:alpha=1,setpts=PTS+4.7/TB[second]',
    '[first][second]overlay',
  ]
  const inputs = sources.flatMap((file) => ['-i', join(folder, file)])
  makeFile('joined.mp4', ['-y', ...inputs, '-filter_complex', graph.join(';')])
}
