import { beforeAll, it } from 'vitest'
import { makeTestVideo } from '@/media/media-fixture'
import { installHarness } from './install'

beforeAll(() => installHarness())
const SCRIPT = `
const accentColor = param('accent', '#22c55e')
const label = param('label', 'Sign up')
plate('film', { kind: 'video' })
beats([
  { id: 'intro', duration: 2, ambient: true, build() {
    rect({ width: canvas.width, height: canvas.height, fill: '#111827' })
    const n = counter(0, { suffix: '%', color: accentColor })
    anim.count(n, { from: 0, to: 100, duration: 1 })
    const u = text('done in one call', { y: 90, fontSize: 40 })
    anim.underline(u, { at: 0.5 })
  } },
  { id: 'demo', duration: 3, build() {
    rect({ width: canvas.width, height: canvas.height, fill: '#f3f4f6' })
    const b = button(label, { id: 'cta', x: 100, fill: accentColor })
    const c = cursor({ x: -200, y: 150 })
    anim.click(c, b, { at: 1.2 })
    const note = text('One button', { x: 250, y: -150, color: '#111827', fontSize: 30 })
    anim.callout(note, b, { at: 0.2, color: '#111827' })
    const dot = ellipse({ width: 40, height: 40, fill: '#ef4444' })
    anim.along(dot, { at: 0, duration: 2, path: [[-300, -100], [0, -220], [300, -100]] })
  } },
], { transition: 'soft-dissolve', at: 0.5 })
const t = text('Kept', { anchor: 'bottom-right', fontSize: 30 })
anim.keyframes(t, 'opacity', [{ at: 0, value: 0 }, { at: 1, value: 1, easing: 'power2.out' }])
anim.expression(t, 'rotation', 'Math.sin(time) * 10')
`
const show = (v: unknown) => JSON.stringify(v, null, 1)
it('x', async () => {
  const film = await makeTestVideo({
    width: 320,
    height: 180,
    fps: 30,
    frames: 160,
    format: 'mp4',
    sound: false,
  })
  const url = URL.createObjectURL(film)
  const { metadata } = await window.quobrix.probeMedia({ url, fileName: 'film.mp4' })
  const media = [{ mediaId: 'film', url, metadata }]
  const created = window.quobrix.createProject({
    name: 'A',
    width: 960,
    height: 540,
    backgroundColor: '#000000',
  })
  const answer = (await window.quobrix.runScript({
    project: created,
    media,
    source: SCRIPT,
    recipe: { name: 'Demo', values: { label: 'Join' } },
  })) as any
  console.log(show({ ...answer, project: undefined }))
  if (!answer.project) return
  console.log(answer.project.timeline.tracks.map((t: any) => `${t.order} ${t.name}`).join('\n'))
  console.log(show(answer.project.timeline.transitions))
  const shoot = async (project: any, name: string, atSeconds: number) => {
    const { png, warnings } = (await window.quobrix.frameImage({ project, media, atSeconds })) as any
    console.log(`PNG${name}:${png}`, JSON.stringify(warnings))
  }
  await shoot(answer.project, 'a1', 1.6)
  await shoot(answer.project, 'a2', 2.7)
  await shoot(answer.project, 'a3', 3.75)
  const again = (await window.quobrix.regenerateRecipe({
    project: answer.project,
    media,
    recipeId: answer.recipeId,
    values: { accent: '#a855f7' },
  })) as any
  console.log(show({ ...again, project: undefined }))
  if (again.project) await shoot(again.project, 'b3', 3.75)
})
