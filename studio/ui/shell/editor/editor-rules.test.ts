/*
 * Checks the small rules behind the editor's layout: the stored timeline split, the last view of
 * each panel tab, the reading of stored preferences, prefixed storage and the CSS measures. No
 * component is rendered. Tests that need a page call `stubPage` first, which puts a height and a
 * storage made of a map on the global object, and they look into that map to see or damage what
 * was written.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { editorLayoutCssVariables } from './layout-metrics'
import { currentPanelTabViewKey, panelTabViewFor, rememberPanelTabView } from './panel-tabs'
import { prefixedStorage } from './prefixed-storage'
import { readStoredTimelineSize, storeTimelineSize } from './timeline-split'
import { readUiPreferences } from './ui-preferences'

// Takes the fake height, window and storage away again, so that no test reads what another one
// stored.
afterEach(() => vi.unstubAllGlobals())

/**
 * Answers the map behind the fake `localStorage`, so that a test can reach the raw keys and texts.
 */
function stubPage(innerHeight: number): Map<string, string> {
  const items = new Map<string, string>()
  vi.stubGlobal('innerHeight', innerHeight)
  // With `window` being the global object itself, `window.innerHeight` and a bare `innerHeight`
  // give the same stubbed value.
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('localStorage', {
    // A real storage answers null for a key it lacks, while a map answers undefined.
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => items.set(key, value),
  })
  return items
}

test('a split is found again at the same height of the window alone', () => {
  const items = stubPage(900)
  // Read before anything is stored, so this is the default that the later reads must fall back to.
  const standard = readStoredTimelineSize()
  storeTimelineSize(51.5)
  expect(readStoredTimelineSize()).toBe(51.5)
  // A single pixel more already counts as another height, so the stored 51.5 no longer applies.
  vi.stubGlobal('innerHeight', 901)
  expect(readStoredTimelineSize()).toBe(standard)
  // Replaces the stored text by something that is not JSON; reading must then give the default and
  // not throw.
  items.set([...items.keys()][0]!, 'damaged')
  expect(readStoredTimelineSize()).toBe(standard)
})

test('a split is stored by the limits of both parts', () => {
  const items = stubPage(836)
  storeTimelineSize(40)
  const [[group, text]] = [...items] as [[string, string]]
  expect(group).toBe('editor:timeline-layout')
  const [[key, stored]] = Object.entries(JSON.parse(text)) as [[string, unknown]]
  // The stored number is the share of the timeline and comes second; the other part gets the rest,
  // 100 - 40 = 60.
  expect(stored).toEqual({ layout: [60, 40] })
  // The key is itself a list of JSON objects without its brackets, one for each part, so wrapping
  // it in brackets makes it readable. The order of the property names is compared too, since it is
  // part of the key's text.
  expect(JSON.parse(`[${key}]`).map((limits: object) => Object.keys(limits))).toEqual([
    ['collapsedSize', 'collapsible', 'defaultSize', 'maxSize', 'minSize'],
    ['defaultSize', 'maxSize', 'minSize'],
  ])
})

test('each tab comes back on its last view', () => {
  const start = { activeTab: 'assets', libraryCategory: 'text', panelTabViews: {} } as const
  const effects = rememberPanelTabView(start, { activeTab: 'library', libraryCategory: 'shaders' })
  const back = rememberPanelTabView(effects, panelTabViewFor(effects, 'media'))
  expect(currentPanelTabViewKey(back)).toBe('media')
  // Going back to media must not lose the shaders view of the effects tab. The text tab was never
  // visited, so it answers with its own first view.
  expect(panelTabViewFor(back, 'effects')).toEqual({ activeTab: 'library', libraryCategory: 'shaders' })
  expect(panelTabViewFor(back, 'text')).toEqual({ activeTab: 'library', libraryCategory: 'text' })
})

test('of stored preferences only what is valid counts', () => {
  const standard = readUiPreferences(null, 'color')
  const stored = { colorScopesOpen: false, activeTab: 'captions' }
  // The valid `colorScopesOpen` is kept although the `activeTab` beside it is rejected: each field
  // is judged by itself.
  expect(readUiPreferences(stored, 'color')).toEqual({ ...standard, colorScopesOpen: false })
})

test('prefixed storage is silent where it is off or broken', () => {
  const items = stubPage(900)
  let isOn = true
  const storage = prefixedStorage('a:', () => isOn)
  storage.setItem('b c', '1')
  // Only the name is encoded, its space becoming `%20`; the prefix stays as given.
  expect([...items.keys()]).toEqual(['a:b%20c'])
  // The switch is asked again on each access, so turning it off hides a value that is still in the
  // map.
  isOn = false
  expect(storage.getItem('b c')).toBeNull()
  vi.stubGlobal('localStorage', undefined)
  isOn = true
  expect(storage.getItem('b c')).toBeNull()
})

test('styles read each measure in pixels', () => {
  const variables = editorLayoutCssVariables()
  expect(variables['--editor-field-height']).toBe('24px')
  expect(variables['--editor-timeline-max-size']).toBeUndefined()
})
