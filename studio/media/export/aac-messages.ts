export type AacRequest =
  | { type: 'open'; config: AudioEncoderConfig; isAdts: boolean }
  /** Channels one after another. */
  | { type: 'encode'; data: Float32Array<ArrayBuffer>; timestamp: number }
  | { type: 'finish' }

/** What one request brought forth; answers come in the order of the requests. */
export type AacAnswer = { packets: AacPacket[] } | { error: string }

export interface AacPacket {
  data: Uint8Array<ArrayBuffer>
  timestamp: number
  duration: number
  meta?: EncodedAudioChunkMetadata
}
