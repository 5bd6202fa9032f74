interface ProxyRequestIdentity {
  /** The key of the proxy, not the id of a medium: media of equal content share one. */
  mediaId: string
  scopeId: string
  requestId: string
}

export type GenerateProxyRequest = ProxyRequestIdentity & {
  type: 'generate'
  /** Pixels. */
  sourceWidth: number
  sourceHeight: number
} & ({ source: File } | { sourceOpfsPath: string; sourceMimeType: string })

export type ProxyRequest = GenerateProxyRequest | (ProxyRequestIdentity & { type: 'cancel' })

export type ProxyAnswer = ProxyRequestIdentity &
  (
    | { type: 'progress'; progress: number }
    | { type: 'complete' }
    | { type: 'cancelled' }
    | { type: 'error'; error: string }
  )
