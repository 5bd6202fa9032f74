/*
 * Checks the title for one linked pair in both orders, a clip with a blank name, and two separate
 * groups.
 */
import { expect, test } from 'vitest'
import type { TimelineItem } from '@/document/records'
import { propertiesSidebarTitle } from './selection-title'

/**
 * Without a linkedGroupId the item forms a group of its own.
 */
const item = (id: string, type: string, label: string, linkedGroupId?: string) =>
  ({ id, type, label, linkedGroupId }) as TimelineItem

const film = [item('a', 'audio', 'Harbour sound', 'film'), item('v', 'video', 'Harbour', 'film')]

// A row with undefined as its title accepts any string there.
test.each([
  ['a film and its sound', film, 'Harbour', 'Harbour sound, Harbour', 'Video'],
  ['the same the other way round', film.toReversed(), 'Harbour', 'Harbour, Harbour sound', 'Video'],
  ['a clip without a name', [item('t', 'text', ' ')], '1 clip selected', '1 clip selected', null],
  ['a film beside a title', [...film, item('t', 'text', 'Dusk')], '2 clips selected', undefined, null],
])('%s', (_, items, text, title, kind) => {
  // Stands in for the translations: counts are spelled out, and other keys are looked up by their
  // last part.
  const say = (key: string, values?: { count?: number }) =>
    key.endsWith('clipsSelected')
      ? `${values!.count} clip${values!.count === 1 ? '' : 's'} selected`
      : { video: 'Video' }[key.split('.').at(-1)!]!
  expect(propertiesSidebarTitle(items, say)).toEqual({ text, title: title ?? expect.any(String), kind })
})
