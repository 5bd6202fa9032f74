import { expect, test } from 'vitest'
import { seriesRequestChips } from './series-episode'
import { makeSeries } from './series-fixture'
import {
  addEpisode,
  addSeriesRule,
  episodeOf,
  MAX_SERIES_RULES,
  removeEpisode,
  rulesOfText,
  seriesNameEquals,
  seriesOfProject,
} from './series-record'

const series = makeSeries({ rules: [{ text: 'Plain words', at: 1 }] })
const full = makeSeries({
  rules: Array.from({ length: MAX_SERIES_RULES }, (_, index) => ({ text: `Rule ${index}`, at: 1 })),
})

test('a rule is kept on one line, with the episode that it came from', () => {
  const { rules, updatedAt } = addSeriesRule(series, '  Show   the\nsource ', 9, 3)
  expect(rules.at(-1)).toEqual({ text: 'Show the source', at: 9, episode: 3 })
  expect(updatedAt).toBe(9)
  expect(addSeriesRule(series, 'x'.repeat(300), 9).rules).toHaveLength(2)
})

test.each([
  [series, ' \n ', 'Write the rule to keep.'],
  [series, 'x'.repeat(301), 'Keep a rule under 300 characters.'],
  [series, ' plain  words', '"Hum" already has this rule.'],
  [full, 'One more', '"Hum" holds 60 rules. Remove one on the series page first.'],
])('a rule that cannot be kept is refused', (record, rule, message) => {
  expect(() => addSeriesRule(record, rule, 9)).toThrow(message)
})

test('the rules of a text keep the time of those that stood there before', () => {
  const before = [{ text: 'Plain words', at: 1, episode: 2 }]
  expect(rulesOfText('Be brief\n\n Plain  words \nbe brief', before, 9)).toEqual([
    { text: 'be brief', at: 9 },
    { text: 'Plain words', at: 1, episode: 2 },
  ])
})

test('episodes are numbered on, and found by their project', () => {
  const third = addEpisode(
    removeEpisode(addEpisode(series, { projectId: 'b', title: 'B' }, 2), 'a', 3),
    { projectId: 'c', title: '  ' },
    4,
  )
  expect(third.episodes.map(({ number, title }) => [number, title])).toEqual([
    [2, 'B'],
    [3, 'Episode 3'],
  ])
  expect(seriesOfProject('c', [series, third])).toBe(third)
  expect(episodeOf(third, 'a')).toBeNull()
  expect(seriesNameEquals(' Daily  HUM', 'daily hum')).toBe(true)
})

test('a request for an episode keeps to what the series knows by its id', () => {
  const sound = { presenter: { name: 'Ada' }, voice: { id: 'v1', name: 'Amber' } }
  const flow = { seconds: 59.5, lanes: [] }
  expect(seriesRequestChips(makeSeries({ sound, flow }))).toEqual({
    series: { id: series.id, name: 'Hum' },
    voice: { id: 'v1', name: 'Amber' },
    length: 60,
    frame: 'widescreen',
  })
  const odd = makeSeries({ flow: { seconds: 0.6, lanes: [] }, canvas: { width: 500, height: 501, fps: 30 } })
  expect(Object.keys(seriesRequestChips(odd))).toEqual(['series'])
})
