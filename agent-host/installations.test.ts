import type { ProviderId } from '@quobrix/desktop-bridge/agent-host-protocol'
import { readyAgent } from '@quobrix/desktop-bridge/ready-agent-fixture'
import { afterEach, expect, it, vi } from 'vitest'
import { Installations } from './installations'
import { discoverCodex } from './providers/codex/discovery'
import { startStandInHost } from './stand-in-fixture'

afterEach(() => void vi.useRealTimers())

const found = async (id: ProviderId) => {
  if (id === 'copilot') throw new Error('Broken')
  return { provider: readyAgent(id), executable: `/bin/${id}` }
}

it('checks all agents at once, and again only when asked or after a while', async () => {
  vi.useFakeTimers()
  const check = vi.fn(found)
  const installations = new Installations(check, () => {})
  const [first, second] = await Promise.all([installations.list(), installations.list()])
  expect(first.map(({ provider }) => provider.status)).toEqual(['ready', 'ready', 'unavailable'])
  expect(first[2]?.provider.detail.message).toMatch(/^GitHub Copilot could not be checked\./)
  expect(second).toEqual(first)
  expect(check).toHaveBeenCalledTimes(3)
  await installations.list()
  expect(check).toHaveBeenCalledTimes(4) // the one that failed
  await installations.list(true)
  expect(check).toHaveBeenCalledTimes(7)
})

it('offers the sign-in again once a model service has refused the account', async () => {
  const installations = new Installations(found, () => {})
  installations.noteAccount('codex', true)
  await expect(installations.ready('codex')).rejects.toThrow('Sign in to Codex CLI again')
  expect((await installations.list(true))[0]?.provider.status).toBe('sign-in')
  installations.noteAccount('codex', false)
  expect(await installations.ready('codex')).toMatchObject({ executable: '/bin/codex' })
})

it('leaves a check that began before a shutdown out', async () => {
  const installations = new Installations(
    () => new Promise(() => {}),
    () => {},
  )
  const list = installations.list()
  const closed = installations.shutDown()
  await expect(installations.list()).rejects.toThrow('The agent session is closing.')
  await closed
  expect((await list).every(({ provider }) => provider.status === 'unavailable')).toBe(true)
})

it('asks an installed Codex for its models', async () => {
  const { executable, folder } = await startStandInHost()
  const models = await discoverCodex(executable, folder, new AbortController().signal)
  expect(models).toMatchObject([{ id: 'large', label: 'Large', reasoningEffortsKnown: true }])
})
