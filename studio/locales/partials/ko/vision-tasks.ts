/**
 * Korean names for subject matte, depth map and object removal.
 */
export default {
  visionTasks: {
    matte: '피사체 매트',
    depth: '뎁스 맵',
    fill: '오브젝트 제거',
  },
}
