/*
 * Runs the scene of each caption look in the test's own document and checks which words stand on
 * the page at chosen times. The scene's script leaves renderGraphicFrame on the global object, and
 * the test calls it as a player would.
 */
import { runtimeHtmlGraphicSchema } from '@quobrix/agent-core/graphics/records'
import { afterEach, expect, it } from 'vitest'
import { buildCaptionLookScene, captionLookTemplates } from './look-templates'

const WORDS = ['Every', 'word', 'lands', 'on', 'time'].map((text, at) => ({
  id: text,
  text,
  start: at / 2,
  end: (at + 1) / 2,
}))

/**
 * Reads text and not visibility, so words that a look still keeps at opacity 0 count as well.
 */
const words = () => Array.from(document.querySelectorAll('#captions > span'), (span) => span.textContent)

afterEach(() => document.body.replaceChildren())

it.each(captionLookTemplates.map(({ id }) => id))('%s draws the words that are said', (id) => {
  const scene = runtimeHtmlGraphicSchema.parse(buildCaptionLookScene(id, { width: 640, height: 360 }, 30))
  document.body.innerHTML = scene.html
  const style = document.body.appendChild(document.createElement('style'))
  style.textContent = scene.css
  // A script set through innerHTML would not run; one made as an element runs when it is appended.
  const script = document.createElement('script')
  // A page for itself, as the scene has it: the names of its script must not meet those of the next one.
  script.textContent = `{${scene.javascript}}`
  document.body.append(script)

  const { renderGraphicFrame } = globalThis as unknown as { renderGraphicFrame(frame: object): void }
  const controls = Object.fromEntries(scene.controls.map((control) => [control.id, control.default]))
  const draw = (time: number) =>
    renderGraphicFrame({ time, controls: { ...controls, perPage: 3 }, inputs: { words: WORDS } })
  // The third word lasts from 1 to 1.5, the fourth opens the next page at 1.5, and 9 is long past
  // the end at 2.5.
  draw(1.2)
  expect(words()).toEqual(['Every', 'word', 'lands'])
  draw(1.6)
  expect(words()).toEqual(['on', 'time'])
  draw(9)
  expect(words()).toEqual([])
  renderGraphicFrame({ time: 0, controls, inputs: null })
  expect(words()).toEqual([])
})
