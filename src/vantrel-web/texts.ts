/*
 * Holds the fixed wording of general interface parts, such as tables, filters, date pickers and
 * file uploads, in English and Chinese. The whole object is handed to `defineLocaleBundle` once,
 * when the module loads, and the result is what other modules import. Both languages use the same
 * tree of keys, so one path finds the text in either: `curds.button.sure` is "Confirm" in English
 * and "确认" in Chinese. The one exception is `curds.pagin.count_plural`, which only English has,
 * because the Chinese wording is the same for one item and for many.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

/**
 * Add, rename or remove a key in both languages together, and keep its spelling, mixed case
 * included: `togglecolumns` and `InputDnd` are the keys as they stand. Names in double braces are
 * places for values and must not be translated: with a `fileLimit` of 10, the English limit
 * message reads "maximum limit (10)". `count_plural` also takes `total`, so 3 gives "Total 3
 * items", where `count` is worded for one. Both `uploadTip` texts contain a line break between
 * their two rules. The English `summarySeparator` ends in a space, which the Chinese mark does
 * without, so trimming it would run the English words together.
 */
export const texts = defineLocaleBundle({
  ns: "refine",
  en: {
    curds: {
      refresh: "Refresh",
      expand: "Expand",
      collapse: "Collapse",
      table: {
        selected: "Selected {{count}} Items",
        selectAll: "Select All",
      },
      pagin: {
        count: "Total {{total}} item",
        page: "page",
        prevPage: "Previous",
        nextPage: "Next",
        count_plural: "Total {{total}} items",
      },
      filter: {
        clear: "Clear",
        empty: "No results found",
        filter: "Filter {{name}}",
        placeholder: "Please Enter {{name}}",
        columns: "columns",
        togglecolumns: "Toggle Columns",
        all: "All",
        summaryMore: "{{label}} and {{count}} items",
        summarySeparator: ", ",
      },
      fuzzySearch: {
        placeholder: "Search Keywords",
        label: "Global Search",
      },
      button: {
        edit: "Edit",
        cancel: "Cancel",
        sure: "Confirm",
        save: "Save",
        delete: {
          batch: "Bulk Delete",
          confirmtitle: "Confirm deletion?",
          confirmDesc: "Once deleted, it cannot be recovered.",
        },
        create: {
          add: "Add",
          single: "Single Add",
        },
        export: {
          batch: "Bulk Export",
          all: "Export All",
        },
        import: {
          batch: "Bulk Import",
          upload: "Upload File",
          uploadError: "Upload failed",
        },
      },
      group: {
        expand: "Expand",
        collapse: "Collapse",
      },
    },
    calendar: {
      placeholder: "Please pick a date",
      start: "Start time",
      end: "End time",
      clear: "Clear",
      hour: "Hour",
      minute: "Minute",
      second: "Second",
    },
    fileuploader: {
      notSupport: "File format not supported",
      fileLimitExceeded:
        "The number of files exceeds the system's maximum limit ({{fileLimit}}). Please adjust the number of files and try uploading again.",
      dragOrClick: "Drop File or Click to Upload",
      uploadTip:
        "1. Supported file formats include {{fileType}}，\n2. Bulk import does not exceed {{fileLimit}} files at a time",
    },
    fileuploaditem: {
      uploading: "Uploading",
      uploadError: "Upload Error",
      parsing: "Parsing",
      parseError: "Parse Error",
      deleteConfirm: "Confirm Delete",
      deleteConfirmDesc: "Cannot be recovered after deletion",
    },
    tableSearch: {
      search: "search",
      reset: "reset",
    },
    InputDnd: {
      addInput: "Add Question",
      placeholder: "Please enter a question",
    },
    empty: {
      text: "No data",
    },
    table: {
      loadFailed: "Failed to load",
      retry: "Retry",
      sortAsc: "Sorted ascending",
      sortDesc: "Sorted descending",
      sortNone: "Not sorted",
    },
  },
  cn: {
    curds: {
      refresh: "刷新",
      expand: "展开",
      collapse: "收起",
      table: {
        selected: "已选择 {{count}} 项",
        selectAll: "全选",
      },
      pagin: {
        count: "共 {{total}} 条",
        page: "页",
        prevPage: "上一页",
        nextPage: "下一页",
      },
      filter: {
        clear: "清除",
        empty: "无结果",
        filter: "搜索筛选项",
        placeholder: "请输入{{name}}",
        columns: "列",
        togglecolumns: "显示或隐藏列",
        all: "全部",
        summaryMore: "{{label}}等 {{count}} 项",
        summarySeparator: "、",
      },
      fuzzySearch: {
        placeholder: "搜索关键词",
        label: "全局搜索",
      },
      button: {
        edit: "编辑",
        cancel: "取消",
        sure: "确认",
        save: "保存",
        delete: {
          batch: "批量删除",
          confirmtitle: "确认删除？",
          confirmDesc: "删除后将不可恢复。",
        },
        create: {
          add: "添加",
          single: "单个添加",
        },
        export: {
          batch: "批量导出",
          all: "全部导出",
        },
        import: {
          batch: "批量导入",
          upload: "上传文件",
          uploadError: "上传失败",
        },
      },
      group: {
        expand: "展开",
        collapse: "收起",
      },
    },
    calendar: {
      placeholder: "请选择日期",
      start: "开始时间",
      end: "结束时间",
      clear: "清除",
      hour: "时",
      minute: "分",
      second: "秒",
    },
    fileuploader: {
      notSupport: "暂不支持此文件格式",
      fileLimitExceeded: "文件数量超出系统最大限定（{{fileLimit}}），请调整后重新上传。",
      dragOrClick: "拖拽或点击上传",
      uploadTip: "1. 支持{{fileType}}文件格式上传，\n2. 批量导入单次不超{{fileLimit}}个文件",
    },
    fileuploaditem: {
      uploading: "上传中",
      uploadError: "上传失败",
      parsing: "解析中",
      parseError: "解析失败",
      deleteConfirm: "确认删除此内容",
      deleteConfirmDesc: "删除后将不可恢复",
    },
    tableSearch: {
      search: "搜索",
      reset: "重置",
    },
    InputDnd: {
      addInput: "添加问题",
      placeholder: "请输入问题",
    },
    empty: {
      text: "暂无数据",
    },
    table: {
      loadFailed: "加载失败",
      retry: "重试",
      sortAsc: "已升序排列",
      sortDesc: "已降序排列",
      sortNone: "未排序",
    },
  },
});
