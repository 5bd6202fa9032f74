/**
 * Japanese names for three vision jobs: subject matte, depth map and object removal.
 */
export default {
  visionTasks: {
    matte: '被写体マット',
    depth: '深度マップ',
    fill: 'オブジェクトの除去',
  },
}
