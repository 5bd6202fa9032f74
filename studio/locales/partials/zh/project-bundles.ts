/**
 * Simplified Chinese text for importing and exporting projects as files. An export can finish with
 * files left out: doneWithout then reports how many could not be found, instead of the plain done
 * message.
 */
const projects = {
  import: {
    open: '打开导出的项目…',
    title: '打开导出的项目',
    hint: '其中的媒体会解压到你选择的文件夹。',
    file: '项目文件',
    chooseFile: '选择文件…',
    folder: '目标位置',
    chooseFolder: '选择文件夹…',
    projectsFolder: '放入该位置的“{{folder}}”文件夹',
    start: '导入项目',
    stages: { validating: '正在检查文件…', media: '正在解压媒体…', project: '正在恢复项目…' },
  },
  export: {
    action: '导出项目…',
    running: '正在导出“{{name}}”…',
    done: '已导出“{{name}}”',
    doneWithout_one: '已导出“{{name}}”，其中 {{count}} 个文件找不到，未包含在内',
    doneWithout_other: '已导出“{{name}}”，其中 {{count}} 个文件找不到，未包含在内',
    failed: '无法导出项目',
    fileKind: 'Quobrix 项目',
  },
}

export default { projects }
