/*
 * Draws the form controls twice over: some wired to live state, others held at a fixed value to
 * show a single state. Values sit in `Forms`, go down as props and come back through the state
 * setters, which are mostly passed as the change handlers themselves. Some state feeds more than
 * one control, so a change in one sample also shows in another. The rename sample keeps its own
 * state in `RenameRow`. After a reload the values start again from the literals below.
 */
import { Moon, Sun, Terminal } from "lucide-react";
import { useState } from "react";
import { Card } from "../card.tsx";
import { Checkbox } from "../checkbox.tsx";
import { DraftInput } from "../draft-input.tsx";
import { Field } from "../field.tsx";
import { FileDropArea } from "../file-chooser.tsx";
import { InlineRename } from "../inline-rename.tsx";
import { MultiSelect } from "../multi-select.tsx";
import { RadioList } from "../radio-list.tsx";
import { type KeyValueRow, KeyValueRowsEditor, StringListEditor } from "../row-editors.tsx";
import { SearchField } from "../search-field.tsx";
import { Select } from "../select.tsx";
import { SettingRow, SettingSection } from "../setting-row.tsx";
import { Switch } from "../switch.tsx";
import { TextInput } from "../text-input.tsx";
import { Textarea } from "../textarea.tsx";
import { ToggleGroup } from "../toggle-group.tsx";
import { Sample } from "./sample.tsx";

/**
 * Shared by three selects: the language field, the disabled project field and the settings row.
 * The values must include "en", since the `language` state starts with it.
 */
const LANGUAGES = [
  { value: "en", label: "English" },
  { value: "zh", label: "中文" },
];
/**
 * The name serves as both value and label, so "reason-mini" becomes { value: "reason-mini", label:
 * "reason-mini" }. The starting selection in `models` refers to these strings; rename them in both
 * places.
 */
const MODELS = ["longtext-1m", "reason-large", "reason-mini", "vision-base"].map((value) => ({
  value,
  label: value,
}));
/**
 * The `effort` state holds one of these lower-case values, never the label. Its start, "high", has
 * to stay in the list for a radio to match it.
 */
const EFFORTS = [
  { value: "low", label: "Low" },
  { value: "medium", label: "Medium" },
  { value: "high", label: "High" },
];

export function Forms() {
  // Starts with text, so the search field is first drawn filled instead of showing its
  // placeholder.
  const [query, setQuery] = useState("tide");
  // Two selects read this, so picking "zh" under Inputs also changes the row under Settings. The
  // project select gets a literal null instead, which keeps it on its empty label whatever the
  // language is.
  const [language, setLanguage] = useState<string | null>("en");
  const [models, setModels] = useState(["reason-large", "reason-mini"]);
  // Drives the live switch, the live checkbox and the GPU switch together: turning one off turns
  // off the other two.
  const [on, setOn] = useState(true);
  const [effort, setEffort] = useState("high");
  // Local to the toggle group sample; choosing "dark" here moves the selection but leaves the
  // page's theme alone.
  const [mode, setMode] = useState("light");
  // Holds the last saved text. The input reports through `onSave`, so this state follows saves,
  // not keystrokes.
  const [saved, setSaved] = useState("cli_a1b2");
  // The editor hands back the whole list, which replaces this one. React skips the update if it
  // gets the same array again, so a changed list has to be a new array.
  const [args, setArgs] = useState(["--stdio"]);
  const [env, setEnv] = useState<KeyValueRow[]>([{ key: "HTTP_PROXY", value: "http://localhost:3128" }]);
  // Name of the first dropped or chosen file. With a.zip and b.zip it becomes "a.zip"; an empty
  // list gives "", which is falsy, so the title falls back to the upload prompt.
  const [files, setFiles] = useState("");

  // Controls with an empty handler and a literal `checked` keep their state on purpose of the
  // sample: the prop is the same on every render, so a click has nothing to change. Give them
  // state only if they should stop showing that one state.
  return (
    <>
      <Sample title="Inputs">
        <div className="grid grid-cols-2 gap-3">
          <TextInput aria-label="Project name" placeholder="Project name" />
          <TextInput aria-label="Hovered" defaultValue="hovered" className="show-hover" />
          <TextInput aria-label="Disabled" defaultValue="disabled" disabled />
          <SearchField placeholder="Search" value={query} onValueChange={setQuery} />
          <DraftInput aria-label="App ID" value={saved} onSave={setSaved} />
          <Select aria-label="Language" options={LANGUAGES} value={language} onValueChange={setLanguage} />
        </div>
        <Field label="Base URL" required error="Base URL is required">
          <TextInput placeholder="https://" />
        </Field>
        <Field label="Notes" hint="Shown to the agent with every prompt">
          <Textarea defaultValue="Several lines grow up to a third of the window, then scroll." rows={2} />
        </Field>
        <Field label="Context window" inline unit="in tokens">
          <TextInput inputMode="numeric" defaultValue="200000" className="w-28 tabular-nums" />
        </Field>
        <Field label="Models">
          <MultiSelect
            options={MODELS}
            value={models}
            onValueChange={setModels}
            placeholder="Select models"
          />
        </Field>
        <Field label="Project">
          <Select
            options={LANGUAGES}
            value={null}
            onValueChange={setLanguage}
            emptyLabel="No project"
            disabledReason="Choose a provider first"
          />
        </Field>
      </Sample>
      <Sample title="Switch, radio, check, toggle group">
        <div className="flex items-center gap-3">
          <Switch aria-label="Off" checked={false} onCheckedChange={() => {}} />
          <Switch aria-label="Live" checked={on} onCheckedChange={setOn} />
          <Switch aria-label="Focused" checked onCheckedChange={() => {}} className="show-focus" />
          <Switch aria-label="Disabled" checked={false} onCheckedChange={() => {}} disabled />
          <Switch
            aria-label="With a reason"
            checked
            onCheckedChange={() => {}}
            disabledReason="Owned by a plug-in"
          />
        </div>
        <div className="flex gap-10">
          <RadioList
            aria-label="Reasoning effort"
            options={EFFORTS}
            value={effort}
            onValueChange={setEffort}
          />
          <div>
            <Checkbox label="Unread" checked={false} onCheckedChange={() => {}} />
            <Checkbox label="Live" checked={on} onCheckedChange={setOn} />
            <Checkbox label="Some" checked={false} indeterminate onCheckedChange={() => {}} />
          </div>
          <Checkbox label="Disabled" checked disabled onCheckedChange={() => {}} className="h-7" />
        </div>
        <ToggleGroup
          aria-label="Mode"
          className="w-fit"
          value={mode}
          onValueChange={setMode}
          options={[
            { value: "light", label: "Light", icon: Sun },
            { value: "dark", label: "Dark", icon: Moon },
          ]}
        />
      </Sample>
      <Sample title="Settings">
        <SettingSection title="Appearance">
          <SettingRow title="Language" description="Choose the interface language.">
            <Select className="w-40" options={LANGUAGES} value={language} onValueChange={setLanguage} />
          </SettingRow>
          <SettingRow
            title="GPU hardware acceleration"
            description="Turn it off to work around glitchy screens"
          >
            <Switch checked={on} onCheckedChange={setOn} />
          </SettingRow>
        </SettingSection>
      </Sample>
      <Sample title="Rows of texts, of names and values">
        <StringListEditor
          aria-label="Arguments"
          values={args}
          onValuesChange={setArgs}
          placeholder="--flag"
          addLabel="Add"
          removeLabel="Remove"
        />
        <KeyValueRowsEditor
          aria-label="Environment"
          rows={env}
          onRowsChange={setEnv}
          separator="="
          keyPlaceholder="API_KEY"
          valuePlaceholder="xxxxxxxx"
          addLabel="Add"
          removeLabel="Remove"
        />
      </Sample>
      <Sample title="Drop area, rename in place">
        <FileDropArea
          icon={Terminal}
          accept=".zip,.skill"
          title={files || "Drop or click to upload"}
          description="Supports zip and .skill files"
          onFiles={([file]) => setFiles(file?.name ?? "")}
        />
        <RenameRow />
      </Sample>
    </>
  );
}

/**
 * Switches between a button showing the name and an input editing a copy of it. Clicking copies
 * `name` into `draft`; commit writes the copy back, cancel drops it and the old name reappears.
 */
function RenameRow() {
  const [name, setName] = useState("Draft the methods section");
  // Null means not editing. The test is against null, not for falsiness, so clearing the input to
  // "" keeps it open instead of jumping back to the button.
  const [draft, setDraft] = useState<string | null>(null);
  return (
    <Card className="p-1">
      {draft === null ? (
        <button
          type="button"
          className="h-7 w-full rounded-sm px-2 text-left hover:bg-tint/5"
          onClick={() => setDraft(name)}
        >
          {name}
        </button>
      ) : (
        <InlineRename
          aria-label="Name"
          value={draft}
          onValueChange={setDraft}
          onCancel={() => setDraft(null)}
          onCommit={() => {
            // `draft` is a string here, because this handler exists only in the branch where it is
            // not null.
            setName(draft);
            // Ends editing. React batches both updates, so the button comes back with the new name
            // already in it.
            setDraft(null);
          }}
        />
      )}
    </Card>
  );
}
