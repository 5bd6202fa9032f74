import { expect, test } from 'vitest'
import { captionLookLine, seriesBriefMarkdown, seriesSoundLines } from './series-brief'
import { makeSeries } from './series-fixture'

test('the brief of a bare series says what is missing', () => {
  expect(seriesBriefMarkdown(makeSeries(), 2)).toMatchInlineSnapshot(`
    "# Hum: episode 2

    This project is an episode of the series "Hum". A series carries a style, never content: write the script and make every picture and graphic new for this episode's topic, in the style below. Follow \`quobrix docs series-episode\`.

    ## Rules

    None yet. The person adds them on the series page, or asks you to remember one.

    ## Sound

    Nothing is set. Use what the request names, or ask.

    ## Look

    - Frame: 1920 × 1080 at 30 fps (this project is already that size)
    - \`README.md\` beside this file lists the graphics to read for the look and motion.

    ## Flow

    How the video the style was read from is put together, 62 s long. Follow it unless a rule or the topic says otherwise; it is a description, not a limit.

    Nothing was on its timeline.

    ## Episodes so far

    - 1: Bridges [project a]
    "
  `)
})

test('what has no id is to be looked up', () => {
  const sound = {
    presenter: { name: 'Ada' },
    voice: { id: 'v1', name: 'Amber' },
    music: { name: 'Strings', mediaId: 'm1' },
    language: { code: 'de', name: 'German' },
  }
  expect(seriesSoundLines(sound)).toEqual([
    '- Presenter: Ada (find the ID with `quobrix avatar list`)',
    '- Voice: Amber [voice v1]',
    '- Music: Strings, in the library [asset m1]',
    '- Language: German [de]',
  ])
})

test.each([
  [{ id: 'pop', name: 'Pop' }, '- Captions: the built-in style "Pop" [recipe pop]'],
  [
    { name: 'Pop', fontSizeMultiplier: 1.2, yPercent: 80, casing: 'upper' as const },
    '- Captions: a look made by hand from "Pop": use the closest built-in style and say so, size × 1.2, y 80 %, upper case',
  ],
  [
    { id: 'pop', name: 'Pop', casing: 'source' as const },
    '- Captions: the built-in style "Pop" [recipe pop]',
  ],
])('a caption look is one line', (look, line) => {
  expect(captionLookLine(look)).toBe(`${line}; \`quobrix caption style\` sets these`)
})
