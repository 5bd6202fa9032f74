/*
 * Follows one scope from unbound to closed in a single test, since the module keeps the bound
 * scope in its own state and each step builds on the one before.
 */
import { expect, it } from 'vitest'
import { openAccount, WorkspaceScopeClosedError } from '../session'
import { createHeadlessScope, currentWorkspaceScope } from './storage-scope'

it('serves one engine document for the life of a page that nobody signed in to', () => {
  expect(() => currentWorkspaceScope()).toThrow(WorkspaceScopeClosedError)
  const ending = new AbortController()
  const assertCurrent = () => ending.signal.throwIfAborted()
  const scope = createHeadlessScope('headless:film', ending.signal, assertCurrent, ['headless', 'film'])
  expect(currentWorkspaceScope()).toBe(scope)
  expect(() => createHeadlessScope('headless:other', ending.signal, assertCurrent, [])).toThrow(
    'already bound',
  )
  // Opening an account afterwards must not displace the scope that is already bound.
  openAccount({ userId: 'me', realm: 'local', key: 'a'.repeat(64) })
  expect(currentWorkspaceScope()).toBe(scope)
  ending.abort(new Error('closed'))
  expect(() => currentWorkspaceScope()).toThrow('closed')
})
