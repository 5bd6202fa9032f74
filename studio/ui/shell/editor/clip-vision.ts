import { useEffect } from 'react'

/** Shows the mattes and depth maps that clips ask for, and has the missing ones made. */
export function useClipVision(projectId: string, isOpen: boolean): void {
  useEffect(() => {
    if (!isOpen) return
    let isLeft = false
    let end = () => {}
    void import('@/local-ai/vision/clip-vision').then(({ followClipVision }) => {
      if (!isLeft) end = followClipVision(projectId)
    })
    return () => {
      isLeft = true
      end()
    }
  }, [projectId, isOpen])
}
