import { bench } from 'vitest'
import { openGraphicSession } from '@/creation/graphics/graphic-session'
import { makeScene } from '@/storage/workspace/scene-fixture'

const scene = makeScene({
  html: '<h1>Harbour</h1>',
  javascript: `function renderGraphicFrame({ frame }) {
    document.body.style.background = 'rgb(' + frame + ' 0 0)'
  }`,
})
const session = await openGraphicSession(scene, [], new AbortController().signal)
let frame = 0

/** More than the first few, which come at once even where the browser holds back the rest. */
bench('a frame of a code-made graphic', async () => {
  const image = await session.image(frame++ % scene.durationFrames, {})
  image.close()
})
