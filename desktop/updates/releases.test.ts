/*
 * Takes an update through its whole course: a local server offers a signed archive, the updater
 * checks and installs it, and the files change only when the step held back for closing is run.
 * The key pair is made for the test, and its public half is given to `openReleases`.
 */
import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openReleases } from './releases'
import { signedText, startUpdater } from './updater'

const SYSTEM = `${process.platform}-${process.arch}`

test('a newer release takes the place of the files once the window has closed', async () => {
  const home = mkdtempSync(join(tmpdir(), 'quobrix-release-'))
  const [folder, source] = [join(home, 'app'), join(home, 'source')]
  for (const [path, text] of [
    [folder, 'old'],
    [source, 'new'],
  ] as const) {
    mkdirSync(path)
    writeFileSync(join(path, 'program.js'), text)
  }
  // Not part of the archive, so it shows that an update leaves other content of the folder alone.
  mkdirSync(join(folder, 'film'))
  const archive = execFileSync('tar', ['-czf', '-', '-C', source, '.'])
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  const digest = createHash('sha512').update(archive).digest('hex')
  // Ed25519 takes no separate digest name, hence the null. The signed text joins version and
  // archive digest, so neither can be exchanged alone.
  const signature = sign(null, signedText('1.10.0', digest), privateKey).toString('base64')
  const answers: Record<string, string | Buffer> = {
    [`/stable/${SYSTEM}.json`]: JSON.stringify({ version: '1.10.0', signature }),
    [`/1.10.0/${SYSTEM}.tar.gz`]: archive,
  }
  // Port 0 lets the system pick a free one, which is read back once the server listens.
  const service = createServer(({ url = '' }, response) => {
    response.writeHead(url in answers ? 200 : 404).end(answers[url])
  }).listen(0, '127.0.0.1')
  await once(service, 'listening')
  onTestFinished(() => {
    service.close()
    rmSync(home, { recursive: true })
  })

  let lastStep: (() => Promise<void>) | undefined
  const openFor = (version: string) =>
    startUpdater(
      openReleases({
        origin: `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
        publicKey: String(publicKey.export({ type: 'spki', format: 'pem' })),
        version,
        folder,
        downloads: join(home, 'updates'),
        // Keeps the step without running it, so the test decides when the window has closed.
        closeAndRun: (step) => {
          lastStep = step
        },
      }),
      { channel: 'stable', automatic: false },
    )
  // The same version offers nothing, and neither does an older release to someone on a later beta.
  for (const version of ['1.10.0', '1.11.0-beta.1']) {
    expect(await openFor(version).send({ op: 'check' })).toMatchObject({ status: 'idle' })
  }
  // Parts compare as numbers, so 1.9.0 comes before 1.10.0 although text order says otherwise. A
  // beta comes before the final release of its own version.
  for (const version of ['1.9.0', '1.10.0-beta.2']) {
    expect(await openFor(version).send({ op: 'check' })).toMatchObject({ status: 'ready', version: '1.10.0' })
  }

  const updater = openFor('1.9.0')
  await updater.send({ op: 'check' })
  await updater.send({ op: 'install' })
  const program = () => readFileSync(join(folder, 'program.js'), 'utf8')
  // Installing has only handed over the last step; the old program must still be whole here.
  expect(program()).toBe('old')
  await lastStep!()
  expect(program()).toBe('new')
  expect(readdirSync(folder)).toEqual(['film', 'program.js'])
  // No backup or half-unpacked folder may remain beside the app.
  expect(readdirSync(home).sort()).toEqual(['app', 'source', 'updates'])
})
