/** Every page whose address holds no parameter. Routes, the settings' navigation and the pictures come from here. */
import { lazyRouteComponent, type RouteComponent } from "@tanstack/react-router";
import { Bot, Cpu, Info, type LucideIcon, MessagesSquare, Plug, Settings2 } from "lucide-react";
import type { AppConfig } from "#service-client/app-config.tsx";

export interface SettingsPage {
  path: string;
  /** In the namespace "web", or with another one in front. */
  label: string;
  icon: LucideIcon;
  component: RouteComponent;
  /** Where the host can leave the page out. */
  shownWith?: keyof AppConfig;
}

/** In the order of the settings' navigation. */
export const SETTINGS_PAGES = [
  {
    path: "/setting/general",
    label: "setting.general.title",
    icon: Settings2,
    component: lazyRouteComponent(() => import("../settings/general-page.tsx"), "SettingGeneralPage"),
  },
  {
    path: "/setting/model",
    label: "agent:model.title",
    icon: Cpu,
    component: lazyRouteComponent(() => import("../settings/models/models-page.tsx"), "ModelsPage"),
  },
  {
    path: "/setting/agents",
    label: "setting.agents",
    icon: Bot,
    component: lazyRouteComponent(() => import("../settings/agents/agents-page.tsx"), "SettingAgentsPage"),
    shownWith: "showAgentSetting",
  },
  {
    path: "/setting/mcp",
    label: "setting.mcp",
    icon: Plug,
    component: lazyRouteComponent(() => import("../settings/mcp/mcp-page.tsx"), "McpPage"),
  },
  {
    path: "/setting/channel",
    label: "setting.channel",
    icon: MessagesSquare,
    component: lazyRouteComponent(() => import("../settings/channel/channel-page.tsx"), "ChannelPage"),
  },
  {
    path: "/setting/aboutus",
    label: "setting.about.title",
    icon: Info,
    component: lazyRouteComponent(() => import("../settings/about-page.tsx"), "SettingAboutPage"),
  },
] as const satisfies SettingsPage[];
