/**
 * Gives the Chinese texts for editing and importing shaders, and labels for shader steps in the
 * history. The default export gathers the three trees, and it is the only export that mergeModules
 * reads. More shaderEditor branches come from shaders-p2 to shaders-p5 and merge key by key, so a
 * key repeated there would replace a text or be replaced.
 */
export const shaderEditor = {
  title: '着色器 {{name}}',
  shaderName: '着色器名称',
  code: '代码',
  save: '保存',
  duplicate: '复制副本',
  reorder: '移动 {{name}}',
  remove: '移除 {{name}}',
  controls: {
    title: '控件',
    hint: '显示在检查器中。代码通过 params.<name> 读取。',
    empty: '还没有控件。',
    add: '添加控件',
    type: '类型',
    min: '最小',
    max: '最大',
    default: '默认',
    types: {
      number: '数值',
      int: '整数',
      angle: '角度',
      color: '颜色',
      point: '点',
      checkbox: '复选框',
      select: '选择',
    },
  },
  inputs: {
    title: '输入',
    hint: '其他图层。代码通过 input_<name>(uv) 读取。',
    empty: '不读取其他图层。',
    add: '添加输入',
    required: '必须指定图层',
    consume: '隐藏图层本身',
    wrap: {
      label: '边缘以外',
      clamp: '拉伸边缘',
      repeat: '重复',
      mirror: '镜像',
    },
    filter: {
      label: '缩放',
      linear: '平滑',
      nearest: '锐利像素',
    },
  },
  uses: {
    title: '使用位置',
    empty: '还没有图层使用此着色器。',
    fork: '为此图层创建副本',
  },
  kinds: {
    effect: '效果',
    generator: '图层',
    transition: '转场',
  },
  own: '此项目',
  delete: '删除“{{name}}”，包括所有使用处',
  starter: {
    effectName: '我的着色器',
  },
  leave: {
    title: '不保存就离开吗？',
    text: '着色器还无法绘制，因此无法保存你的更改。',
    stay: '继续编辑',
    discard: '放弃更改',
  },
}

/**
 * Covers the import form; shaders-p5 adds the tile, the check states and the origin of an import
 * under the same name.
 */
export const shaderImport = {
  title: '导入着色器',
  dialect: '代码类型',
  useAs: '用作',
  source: '代码',
  paste: '在此粘贴代码',
  name: '名称',
  license: '许可证',
  author: '作者',
  url: '链接',
  use: '导入',
  replace: '替换着色器',
}

/**
 * The keys are identifiers and stay as they are; only the values are translated.
 */
export const history = {
  ADD_LIBRARY_SHADER_LAYER: '添加着色器图层',
  APPLY_LIBRARY_SHADER: '应用着色器',
  CREATE_SHADER_EFFECT: '新建着色器',
  CREATE_SHADER_TRANSITION: '新建着色器',
  SET_LIBRARY_TRANSITION: '更改转场着色器',
}

/**
 * A tree left out here never reaches the merged language, even when it is exported by name.
 */
export default { history, shaderEditor, shaderImport }
