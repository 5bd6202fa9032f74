/*
 * Checks the pure helpers of the toolbelt and the schema that guards its job requests. The
 * expected values sit on the limits: window sides that get clamped, a folder name cut in the
 * middle of a separator, and requests with one field wrong.
 */
import { expect, test } from 'vitest'
import {
  captureFolderName,
  captureViewport,
  type Provenance,
  provenanceAttribution,
  rightsNote,
  toolbeltJobRequestSchema,
} from './toolbelt'

// A canvas of 3840 by 2160 is halved to fit 1920. A width of 400 gives a height of 225, which is
// raised to 320, and a height of 5000 is lowered to 3840.
test.each([
  [
    [3840, 2160],
    [1920, 1080],
  ],
  [
    [1080, 1920],
    [1080, 1920],
  ],
  [
    [1920, 1080, 400],
    [400, 320],
  ],
  [
    [1920, 1080, undefined, 5000],
    [1920, 3840],
  ],
])('a page for the canvas %j is captured at %j', ([canvasWidth, canvasHeight, width, height], size) => {
  expect(Object.values(captureViewport(canvasWidth!, canvasHeight!, width, height))).toEqual(size)
})

test('a capture folder is named after its page', () => {
  expect(captureFolderName('https://www.Example.org/', '1700000123456')).toBe('example-org-123456')
  // `x-org-` and 53 letters make 59 characters, so the cut at 60 leaves a dash at the end, which
  // has to go before the key is added.
  const long = captureFolderName(`https://x.org/${'a'.repeat(53)}/b/c`, '1')
  expect(long).toBe(`x-org-${'a'.repeat(53)}-1`)
})

test('rights and credit follow what the source tells', () => {
  const source: Provenance = {
    sourceUrl: 'https://x.org/1',
    site: 'x.org',
    fetchedAt: 'now',
    via: 'HTTP',
    author: 'Ada',
  }
  expect(rightsNote({ ...source, license: 'CC BY' })).toContain(
    'its licence: CC BY. Follow its terms, crediting Ada on x.org.',
  )
  expect(rightsNote({ ...source, author: undefined })).toMatch(
    /^x\.org states no licence.+credit to x\.org\./,
  )
  // The title passed in wins over the source's own, the empty licence is left out, and `site`
  // becomes `provider`.
  expect(provenanceAttribution({ ...source, title: 'Old', license: '' }, 'New')).toEqual({
    provider: 'x.org',
    sourceUrl: 'https://x.org/1',
    fetchedAt: 'now',
    via: 'HTTP',
    title: 'New',
    author: 'Ada',
  })
})

test('a job request is checked to the last field', () => {
  const out = { session: 's', grant: 'g', path: ['clips'], kind: 'directory', name: 'clips' }
  const fetchJob = { op: 'fetch', key: 'job-1', session: 's', out, url: 'https://x.org/film' }
  const isValid = (changes: object) => toolbeltJobRequestSchema.safeParse({ ...fetchJob, ...changes }).success
  // The unchanged request has to pass first; otherwise the refusals below would prove nothing
  // about the field they change.
  expect(isValid({})).toBe(true)
  for (const changes of [
    { more: 1 },
    { key: 'Job' },
    { url: 'film' },
    { maxHeight: 100 },
    { out: { ...out, kind: 'file' } },
  ]) {
    expect(isValid(changes), JSON.stringify(changes)).toBe(false)
  }
})
