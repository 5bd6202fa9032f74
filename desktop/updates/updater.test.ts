/*
 * Checks how failures are classed, which commands are accepted, and that the updater installs just
 * what was signed. The signature test uses a real Ed25519 key pair and a fake service that writes
 * its download to a temporary file, so the whole path from check to install runs without a
 * network. One signature serves every case; only the version or the bytes around it change.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { UpdateState } from '@quobrix/desktop-bridge/updates'
import { afterAll, expect, test, vi } from 'vitest'
import { classifyUpdateError } from './update-errors'
import { handleUpdateCommand, signedText, startUpdater, type UpdateService } from './updater'

test.each([
  ['EACCES: permission denied', 'needs-move'],
  ['read-only network volume', 'needs-move'],
  ['Code Signature did not pass', 'signature'],
  ['net::ERR_INTERNET_DISCONNECTED', 'network'],
  ['Request failed with status code 503', 'network'],
  ['Request failed with status code 404', 'unknown'],
])('"%s" is of the class %s', (text, code) => {
  const failure = classifyUpdateError(new Error(text))
  expect(failure).toMatchObject({ code, status: code === 'needs-move' ? code : 'error' })
  // A bare string must be classed like an `Error` with the same message.
  expect(classifyUpdateError(text)).toEqual(failure)
})

test('commands are checked to the last field', () => {
  // Fields that a command doesn't know are dropped, not refused.
  expect(handleUpdateCommand({ op: 'check', more: 1 })).toEqual({ op: 'check' })
  expect(handleUpdateCommand({ op: 'configure' })).toEqual({ op: 'configure' })
  expect(handleUpdateCommand({ op: 'configure', channel: 'beta', automatic: false })).toEqual({
    op: 'configure',
    channel: 'beta',
    automatic: false,
  })
  // `null` is read as an empty object, and the text 'check' has no `op` of its own, so both end as
  // unknown commands.
  for (const [command, message] of [
    [null, 'Unknown update command'],
    ['check', 'Unknown update command'],
    [{ op: 'remove' }, 'Unknown update command'],
    [{ op: 'configure', channel: 'nightly' }, 'Unknown update channel'],
    [{ op: 'configure', automatic: 'yes' }, 'Invalid automatic update setting'],
  ] as const) {
    expect(() => handleUpdateCommand(command)).toThrow(message)
  }
})

test('a build without an update service says that there are no updates', async () => {
  expect(await startUpdater(null).send({ op: 'check' })).toMatchObject({ status: 'unavailable' })
})

const folder = mkdtempSync(join(tmpdir(), 'quobrix-update-'))
const file = join(folder, 'release')
afterAll(() => rmSync(folder, { recursive: true, force: true }))

test('a release is installed only as its maker signed it', async () => {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  const digest = createHash('sha512').update('new version').digest('hex')
  // Covers version 2.0 together with the digest of 'new version'; a change to either one breaks
  // it.
  const signature = sign(null, signedText('2.0', digest), privateKey).toString('base64')
  const install = vi.fn(async () => {})
  const serve = (version: string, content: string): UpdateService => ({
    publicKey: String(publicKey.export({ type: 'spki', format: 'pem' })),
    findRelease: async () => ({ version, signature }),
    async download() {
      writeFileSync(file, content)
      return file
    },
    install,
  })
  // Without this the updater would check by itself at the start, before a listener is added.
  const manual = { channel: 'stable', automatic: false } as const

  // The first row has the right version with wrong bytes, the second the right bytes under a wrong
  // version.
  for (const [version, content] of [
    ['2.0', 'other bytes'],
    ['3.0', 'new version'],
  ] as const) {
    const updater = startUpdater(serve(version, content), manual)
    expect(await updater.send({ op: 'check' })).toMatchObject({ status: 'error', code: 'signature' })
    // The failed check left nothing ready, so this must do nothing; `install` is found uncalled
    // further down.
    await updater.send({ op: 'install' })
  }

  const updater = startUpdater(serve('2.0', 'new version'), manual)
  const seen: UpdateState['status'][] = []
  updater.onState(({ status }) => void seen.push(status))
  expect(await updater.send({ op: 'check' })).toEqual({ status: 'ready', version: '2.0' })
  expect(seen).toEqual(['checking', 'downloading', 'ready'])
  // Altered after the check passed, so only the second verification, right before installing, can
  // notice it.
  writeFileSync(file, 'changed on the disk')
  expect(await updater.send({ op: 'install' })).toMatchObject({ code: 'signature' })
  expect(install).not.toHaveBeenCalled()

  // The refused install has dropped the ready release, so this check downloads anew and writes the
  // right bytes again.
  await updater.send({ op: 'check' })
  await updater.send({ op: 'install' })
  expect(install).toHaveBeenCalledExactlyOnceWith(file)
})
