/*
 * Checks that records, plain lines and cut-off answers come out as the same kind of scene data,
 * and that composeSceneSummary builds one sentence from it. The first table feeds SCENE in three
 * notations and expects one result, while the later tables take parseShotType and parseFieldValue
 * through single values.
 */
import { expect, test } from 'vitest'
import { composeSceneSummary, parseFieldValue, parseShotType, readSceneAnswer } from './scene-answer'

/**
 * The setting holds a colon, which must not end the value, and the weather is null, which must
 * come back as null and not go missing.
 */
const SCENE = {
  caption: 'Two people walk their dog.',
  shotType: 'wide shot',
  subjects: ['two people', 'a dog'],
  action: 'walking',
  setting: 'a park: the big one',
  lighting: 'soft light',
  timeOfDay: 'dusk',
  weather: null,
}

test.each([
  ['a record', JSON.stringify(SCENE)],
  ['a record over several lines', `Here it is:\n${JSON.stringify(SCENE, null, 2)}\n`],
  [
    'lines',
    [
      'caption: "Two people walk their dog."',
      'shot_type: Long Shot',
      "subjects: two people, 'a dog'",
      'action: walking.',
      'setting: a park: the big one,',
      'lighting: soft light',
      'time_of_day: dusk.',
      'weather: Null',
    ].join('\n'),
  ],
])('reads %s', (_, answer) => {
  expect(readSceneAnswer(answer)).toEqual({
    caption: 'Wide shot of two people, a dog walking in a park: the big one at dusk.',
    sceneData: SCENE,
  })
})

test('takes an answer without fields as it is, and one that was cut off as far as it goes', () => {
  expect(readSceneAnswer(' A dog runs. ')).toEqual({ caption: 'A dog runs.' })
  // The setting breaks off inside its quotes; toMatchObject checks the two complete fields and
  // leaves the setting open.
  expect(readSceneAnswer('{"subjects": ["a dog"], "action": "Running", "setting": "a fie')).toMatchObject({
    sceneData: { subjects: ['a dog'], action: 'Running' },
  })
})

test.each([
  ['Close Up', 'close-up'],
  ['Medium  Close Up', 'medium close-up'],
  ['extreme long shot', 'extreme wide shot'],
  ['over the shoulder', undefined],
])('the shot type %s is %s', (value, shotType) => {
  expect(parseShotType(value)).toBe(shotType)
})

test.each([
  ['  ', undefined],
  ['NULL', null],
  ['a street, at night.,', 'a street, at night'],
  ['"a \\"big\\" dog."', 'a "big" dog.'],
  ['"a \\x dog"', 'a \\x dog'],
  [String.raw`'it\'s \\ here'`, String.raw`it's \ here`],
])('the value %s is %s', (value, expected) => {
  expect(parseFieldValue(value)).toBe(expected)
})

test('a summary tells all in order and nothing twice', () => {
  // The action already names the sea in other letter case, so the setting must not be added a
  // second time. The fields are also passed in another order than the sentence uses.
  const scene = { subjects: ['A surfer', 'a board'], action: 'Riding in The Sea', setting: 'the sea' }
  expect(composeSceneSummary({ ...scene, weather: 'stormy', timeOfDay: 'dawn', shotType: 'close-up' })).toBe(
    'Close-up of a surfer, a board riding in The Sea in stormy weather at dawn.',
  )
  expect(composeSceneSummary({ lighting: 'candle light' })).toBe('Scene in candle light.')
  expect(composeSceneSummary({ caption: 'USB sticks!' })).toBe('USB sticks!')
  expect(composeSceneSummary({ setting: null })).toBe('')
})
