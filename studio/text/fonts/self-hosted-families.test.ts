import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { toSfntBytes } from './font-file'
import { SELF_HOSTED_FAMILIES } from './self-hosted-families'
import { readSfntTables } from './sfnt'

const readPublic = (path: string) =>
  readFileSync(new URL(`../../public${path}`, import.meta.url)) as Uint8Array<ArrayBuffer>

it('serves the fonts of its own families unaltered, each with its licence', async () => {
  const digests = Buffer.from(readPublic('/fonts/README.md')).toString()
  for (const { faces, license } of Object.values(SELF_HOSTED_FAMILIES)) {
    if (license) expect(Buffer.from(readPublic(license.licensePath)).toString()).toContain('SIL O')
    for (const { path } of faces) {
      const bytes = readPublic(path)
      expect([...readSfntTables(await toSfntBytes(bytes)).keys()]).toContain('cmap')
      const digest = createHash('sha256').update(bytes).digest('hex')
      expect(digests).toContain(`${digest}  ${path.replace('/fonts/', '')}`)
    }
  }
})
