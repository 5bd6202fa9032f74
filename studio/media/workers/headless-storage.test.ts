/*
 * Checks the rules of headless binding in one test, because the binding lives in the module and
 * each step builds on the one before: a bad name, a first binding, the same again, another one,
 * and last an opened account.
 */
import { expect, it } from 'vitest'
import { openAccount } from '@/storage/session'
import { currentWorkspaceScope } from '@/storage/workspace/storage-scope'
import { bindHeadlessStorage } from './headless-storage'

it('serves one document a page, and none beside a person', () => {
  expect(() => bindHeadlessStorage('..')).toThrow('Invalid OPFS path segment')
  const scope = bindHeadlessStorage('one')
  expect(scope.id).toBe('headless:one')
  expect(bindHeadlessStorage('one')).toBe(scope)
  expect(currentWorkspaceScope()).toBe(scope)
  expect(() => bindHeadlessStorage('two')).toThrow('start a new document for another run')
  // Comes last, since it makes the document interactive; after that even the scope bound earlier
  // refuses.
  openAccount({ userId: 'one', realm: 'local', key: 'a'.repeat(64) })
  expect(() => bindHeadlessStorage('one')).toThrow('cannot access an interactive document')
  expect(() => scope.assertCurrent()).toThrow('session closed')
})
