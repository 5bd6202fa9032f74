import { useEffect } from 'react'

/** Has new footage described on this device, as far as the settings allow it. */
export function useImportPreparation(projectId: string, isOpen: boolean): void {
  useEffect(() => {
    if (!isOpen) return
    let isLeft = false
    let end = () => {}
    void import('@/local-ai/prepare-imports').then(({ prepareImportedMedia }) => {
      if (!isLeft) end = prepareImportedMedia(projectId)
    })
    return () => {
      isLeft = true
      end()
    }
  }, [projectId, isOpen])
}
