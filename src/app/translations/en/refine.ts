/** Lists and forms of the platform pages. */
export const refine = {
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
};
