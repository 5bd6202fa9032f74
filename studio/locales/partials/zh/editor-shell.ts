/**
 * Simplified Chinese text for several parts of the editor window: shortcuts, task notices, 3D
 * scene settings, media maintenance and meters. Its constants hold just a slice of each namespace.
 * Here account.tabs has the keyboard tab alone, while account.ts holds others, so combining them
 * needs a deep merge; a shallow one would drop a set.
 */
const account = { tabs: { keyboard: '键盘' } }

/**
 * Shortcut editor text. When a key is already in use, taken names its current owner and replace
 * offers to reassign it. Sections group the commands by area.
 */
const projects = {
  settings: {
    hotkeys: {
      search: '搜索命令和按键',
      import: '导入预设…',
      importFailed: '无法导入“{{name}}”',
      importFailedHint: '请选择 JSON 格式的键盘快捷键文件。',
      resetAll: '全部重置',
      groups: '分组',
      all: '所有命令',
      noMatches: '没有匹配的命令。',
      pressKey: '请按下新按键…',
      reset: '重置“{{name}}”',
      clear: '移除“{{name}}”的按键',
      taken: '{{keys}} 已属于“{{name}}”。',
      replace: '替换',
      keyboardHint: '按一个键可找到它的命令，按修饰键可查看组合后的作用。',
      sections: {
        project: '项目',
        view: '视图',
        playback: '播放',
        tools: '工具与时间线',
        editing: '剪辑',
        markers: '标记与范围',
        keyframes: '关键帧',
      },
    },
  },
}

/**
 * Notices about a task's outcome. The title placeholder opens the sentence with no space after it,
 * as Chinese needs.
 */
const backgroundTasks = {
  neverReached: '此任务未送达 Quobrix，因此未收取任何费用。',
  readyTitle: '{{title}}已就绪',
  readyNotAdded: '{{title}}已就绪，但无法添加',
  keepsTrying: '此项目打开期间，Quobrix 会继续尝试。',
  openProject: '打开所属项目即可添加。',
  savedToAssets: '已保存到此项目的素材中。',
}

/**
 * The value none appears under both toneMapping and defaultLighting; each list is separate, so
 * they can be worded independently.
 */
const editor = {
  emptyProject: { title: '开始剪辑', addMedia: '添加媒体', addText: '添加文字' },
  panels: { layers: '图层' },
  layerTree: { empty: '还没有图层。' },
  canvasPanel: {
    controls: '控件',
    renameControl: '重命名“{{name}}”',
    scene3d: {
      title: '3D 场景',
      exposure: '曝光',
      toneMapping: { title: '色调映射', none: '无', aces: 'ACES', agx: 'AgX', neutral: '中性' },
      defaultLighting: { title: '灯光', studio: '影棚', none: '无' },
      shadowQuality: { title: '阴影', low: '低', medium: '中', high: '高' },
      bloom: {
        title: '辉光',
        hint: '场景中的明亮部分会发光。',
        intensity: '强度',
        threshold: '阈值',
        radius: '半径',
      },
      ambientOcclusion: {
        title: '遮蔽',
        hint: '角落和物体相接处会更暗。',
        intensity: '强度',
        radius: '半径',
      },
    },
  },
}

/**
 * The action placeholder takes a label such as “清除缓存”, giving “清除缓存：完成”. One template per outcome
 * then serves every action.
 */
const settings = {
  maintenance: {
    title: '媒体维护',
    clearCaches: '清除缓存',
    clearProxies: '删除代理',
    regenerateThumbnails: '重新生成缩略图',
    success: '{{action}}：完成',
    partial: '{{action}}：部分完成',
    failure: '{{action}}：失败',
  },
}

const player = { outputLevel: '输出电平' }

const timeline = { trackHeader: { level: '电平', resetWidth: '重置宽度' } }

/**
 * Each constant's name becomes its namespace, so renaming one changes its lookup paths.
 */
export default { account, projects, backgroundTasks, editor, settings, player, timeline }
