import type { GraphicFrame, GraphicFrameRequest } from '@/media/records'

/** What drawing needs of folders that come after it. */
export const renderPorts: {
  /** From creation; the caller closes the picture. */
  getGraphicFrame(request: GraphicFrameRequest): Promise<GraphicFrame>
} = {
  getGraphicFrame: () => Promise.reject(new Error('The graphic renderer is unavailable.')),
}
