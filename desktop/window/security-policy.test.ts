/*
 * Checks how the studio's content policy treats inline scripts, from the hashes read out of a
 * built page to the finished policy text.
 */
import { createHash } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { inlineScriptHashes, studioContentSecurityPolicy } from './security-policy'

it('hashes only the scripts that a browser runs inline, with its line ends', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quobrix-page-'))
  await writeFile(
    join(folder, 'index.html'),
    `<SCRIPT>a()\r\nb()</SCRIPT ><script type="application/ld+json">{}</script>
     <script type="module" src="/x.js"></script><script> \n </script>`,
  )
  // HTML parsing turns `\r\n` into `\n` before a browser hashes a script, so the hash has to be
  // taken the same way. The JSON block, the script with `src` and the blank one add no hash.
  const hash = createHash('sha256').update('a()\nb()').digest('base64')
  expect(await inlineScriptHashes(folder)).toEqual([`sha256-${hash}`])
  await rm(folder, { recursive: true })
})

it('allows inline scripts by hash in a release and at large only while developing', () => {
  const released = studioContentSecurityPolicy(null, ['sha256-abc'], 'http://quobrix.localhost')
  expect(released).toContain("script-src 'self' 'wasm-unsafe-eval' 'sha256-abc';")
  expect(released).not.toContain('ws:')
  expect(released).toContain('frame-src http://quobrix.localhost/code-layer.html ')
  const server = 'http://localhost:5173'
  const developing = studioContentSecurityPolicy(server, ['sha256-abc'], server)
  // The hash that was passed in is left out here, because browsers ignore 'unsafe-inline' as soon
  // as a hash stands beside it.
  expect(developing).toContain("script-src 'self' 'wasm-unsafe-eval' 'unsafe-inline';")
  expect(developing).toContain("connect-src 'self' blob: https: http://localhost:5173 ws://localhost:5173;")
})
