/**
 * Simplified Chinese text for 3D models: the media type name, the import hint and the model's
 * settings.
 */
export const media = { type: { model: '3D 模型' } }

/**
 * Keys under loops and pivots are option values, so they stay untranslated. The import hint
 * matters for .gltf, whose companion files must be selected with it.
 */
export const scene3d = {
  create: {
    model: '3D 模型…',
    modelHint:
      '选择 .glb 文件，或将 .gltf 文件与其附属文件一起选择。模型会放到新的顶部轨道上；在你添加灯光之前，由影棚灯光照亮。',
  },
  model: {
    title: '3D 模型',
    summary: '{{file}} · {{triangles}} 个三角面',
    missing: '素材库中没有此模型的文件。',
    clip: '动画',
    loop: '循环',
    loops: { loop: '重复', once: '播放一次', pingpong: '往复' },
    pivot: '轴心点',
    pivots: {
      'bounds-center': '中心',
      'bounds-bottom': '底部',
      origin: '模型自身的原点',
    },
    baseColor: '基础颜色',
    metalness: '金属度',
    roughness: '粗糙度',
    emissiveIntensity: '自发光',
    screen: '屏幕',
    noScreen: '无',
    morphHint: '为权重设置关键帧，即可取代模型动画的控制。',
  },
}

export default { media, scene3d }
