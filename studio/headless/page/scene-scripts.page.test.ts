import { beforeAll, expect, it } from 'vitest'
import { makeTestPicture } from '@/media/media-fixture'
import { installHarness } from './install'

beforeAll(() => installHarness())

const SCRIPT = `
rect({ id: 'sky', width: canvas.width, height: canvas.height, fill: { stops: ['#0f172a', '#1e3a8a'], angle: 90 } })
const title = text('Scenes in one call', { fontSize: 60, fontWeight: 'bold', anchor: 'top-left' })
const photo = image('photo', { width: 260, anchor: 'center-right', radius: 16 })
const card1 = card({ title: 'Plan', body: 'Write what you want to see.' })
const deck = row([card1, card({ title: 'Play', body: 'See it.' })], { gap: 24, anchor: 'bottom-left' })
const star = shape('star', { width: 90, height: 90, x: 200, y: -130, fill: '#facc15' })
anim.slideIn(title, { at: 0, from: 'left' })
anim.pop(star, { at: 0.5 })
anim.preset(photo, 'motion:rise-in', { at: 0.2 })
anim.stagger([card1], 'fadeIn', { at: 0.5, each: 0.2 })
`

it('x', async () => {
  const picture = await makeTestPicture(320, 200)
  const url = URL.createObjectURL(picture)
  const { metadata } = await window.quobrix.probeMedia({ url, fileName: 'photo.png' })
  const media = [{ mediaId: 'photo', url, metadata }]
  const created = window.quobrix.createProject({ name: 'A', width: 960, height: 540, backgroundColor: '#000000' })
  const answer = (await window.quobrix.runScript({ project: created, media, source: SCRIPT })) as any
  console.log(JSON.stringify({ ...answer, project: undefined }, null, 1))
  if (!answer.project) return
  console.log(answer.project.timeline.tracks.map((t: any) => `${t.order} ${t.name}`).join('\n'))
  for (const atSeconds of [0.3, 2]) {
    const { png, warnings } = (await window.quobrix.frameImage({ project: answer.project, media, atSeconds })) as any
    console.log(`PNG${atSeconds}:${png}`, JSON.stringify(warnings))
  }
})
