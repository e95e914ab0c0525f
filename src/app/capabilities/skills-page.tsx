/*
 * Shows the installed skills and, where there is a market, a second tab for finding more, along
 * with the dialog for uploading one. The page waits for the installed skills and then picks
 * between the plain list and the layout with two tabs, passing the same run callback to either. An
 * upload goes from the dialog to the page's handler, which closes the dialog only when it has
 * worked.
 */
import { Plus } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useSkillMarket } from "#service-client/queries/skill-market.ts";
import { useSkills } from "#service-client/queries/skills.ts";
import { Button } from "#ui/button.tsx";
import { SearchField } from "#ui/search-field.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { TabList, TabPanel, Tabs } from "#ui/tabs.tsx";
import { toast } from "#ui/toast.tsx";
import { orSayWhy } from "../settings/or-say-why.ts";
import { CapabilityPage } from "./capability-page.tsx";
import { InstalledSkills } from "./installed-skills.tsx";
import { SkillMarketView } from "./skill-market.tsx";
import { useRunSkill } from "./skill-run.ts";
import { SkillUploadDialog } from "./skill-upload-dialog.tsx";

/** What agents have been taught and, where there is a market, what else they could learn. */
export function SkillsPage() {
  const { t } = useTranslation("agent");
  const market = useSkillMarket();
  const { skills, query, uploadSkill } = useSkills();
  const run = useRunSkill();
  const [isUploading, setIsUploading] = useState(false);
  const { isLoading } = query;
  // A market that is loading or has failed counts as present, so that its tab can show the spinner
  // or the error. One that turns out to be empty makes the page change from the tabs to the plain
  // list.
  const hasMarket = market.isLoading || market.isError || market.skills.length > 0;

  async function upload(file: File) {
    // Returns normally after a failure, which lets the dialog unlock while it stays open with the
    // file still chosen, so the user can try again.
    if (!(await orSayWhy(() => uploadSkill(file)))) return;
    setIsUploading(false);
    toast.success(t("skill.installSuccess"));
  }

  return (
    <CapabilityPage
      path="/skills"
      actions={
        <Button variant="primary" icon={Plus} onClick={() => setIsUploading(true)}>
          {t("skill.upload")}
        </Button>
      }
    >
      {isLoading && <Spinner size={20} label={t("common.loading")} className="mx-auto my-10" />}
      {!isLoading && !hasMarket && <InstalledSkills onRun={run} />}
      {!isLoading && hasMarket && <MarketAndInstalled installed={skills.length} onRun={run} />}
      <SkillUploadDialog open={isUploading} onOpenChange={setIsUploading} onConfirm={upload} />
    </CapabilityPage>
  );
}

type Side = "market" | "skills";

/**
 * The number of installed skills serves only for the label of their tab; the list itself is not
 * passed down.
 */
function MarketAndInstalled({ installed, onRun }: { installed: number; onRun: (name: string) => void }) {
  const { t } = useTranslation("agent");
  const [side, setSide] = useState<Side>("market");
  // Kept here because the search field sits in the tab list, outside the market view. The text
  // therefore outlasts a change to the installed skills and back, though the field is hidden
  // there.
  const [search, setSearch] = useState("");
  return (
    <Tabs<Side> value={side} onValueChange={setSide}>
      <TabList<Side>
        tabs={[
          { value: "market", label: t("skillPage.tabMarket") },
          { value: "skills", label: t("skillPage.tabSkills", { count: installed }) },
        ]}
        end={
          side === "market" && (
            <SearchField
              value={search}
              onValueChange={setSearch}
              placeholder={t("skillPage.searchPlaceholder")}
              className="mb-1 w-56"
            />
          )
        }
      />
      <TabPanel value="market" className="pt-4">
        <SkillMarketView search={search} onRun={onRun} />
      </TabPanel>
      <TabPanel value="skills" className="pt-4">
        <InstalledSkills onRun={onRun} />
      </TabPanel>
    </Tabs>
  );
}
