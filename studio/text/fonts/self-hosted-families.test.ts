/*
 * Compares each self-hosted family with the files on disk. The test walks the family table, reads
 * licence and faces from the public folder, unpacks each face to find its tables, and gathers the
 * switchable features of all faces before comparing them with the known ones.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { switchableFeatures } from './feature-tables'
import { knownFeaturesOf } from './font-features'
import { toSfntBytes } from './font-file'
import { SELF_HOSTED_FAMILIES } from './self-hosted-families'
import { readSfntTables } from './sfnt'

const readPublic = (path: string) =>
  readFileSync(new URL(`../../public${path}`, import.meta.url)) as Uint8Array<ArrayBuffer>

it('serves the fonts of its own families unaltered, with their licences and features', async () => {
  const digests = Buffer.from(readPublic('/fonts/README.md')).toString()
  for (const [family, { faces, license }] of Object.entries(SELF_HOSTED_FAMILIES)) {
    const features = new Set<string>()
    if (license) expect(Buffer.from(readPublic(license.licensePath)).toString()).toContain('SIL O')
    for (const { path } of faces) {
      const bytes = readPublic(path)
      const plain = await toSfntBytes(bytes)
      expect([...readSfntTables(plain).keys()]).toContain('cmap')
      for (const tag of switchableFeatures(plain)) features.add(tag)
      const digest = createHash('sha256').update(bytes).digest('hex')
      // The readme must hold the digest, two spaces and the path below `/fonts/`, so a replaced
      // font file needs its line there renewed too.
      expect(digests).toContain(`${digest}  ${path.replace('/fonts/', '')}`)
    }
    if (faces.length > 0) expect(knownFeaturesOf(family)).toEqual([...features].sort())
  }
})
