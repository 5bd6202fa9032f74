/*
 * Checks which object addresses the preview store revokes when a picture is replaced, the project
 * changes or the store is cleared.
 */
import { expect, test, vi } from 'vitest'
import { clearScenePreviews, PlanPreviewStore, setScenePreview } from './plan-previews'

test('the store keeps the pictures of one project and lets go of all others', () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL').mockImplementation(() => {})
  setScenePreview('a', 'one', { url: 'blob:1' })
  setScenePreview('a', 'one', { url: 'blob:2' })
  setScenePreview('a', 'two', { url: 'blob:3' })
  // Only the replaced address is gone; the second scene's picture leaves the first alone.
  expect(revoke.mock.calls).toEqual([['blob:1']])
  setScenePreview('b', 'one', { url: 'blob:4' })
  expect([...PlanPreviewStore.getState().scenes]).toEqual([['one', { url: 'blob:4' }]])
  clearScenePreviews()
  // 2 and 3 went when project `b` came, 4 with the clearing.
  expect(revoke.mock.calls.flat()).toEqual(['blob:1', 'blob:2', 'blob:3', 'blob:4'])
  expect(PlanPreviewStore.getState()).toEqual({ projectId: null, scenes: new Map() })
})
