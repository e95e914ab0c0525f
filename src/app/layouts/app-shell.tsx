/** The pieces that every full page is built from. */
import type { ComponentPropsWithRef, ReactNode } from "react";
import { useAppConfig } from "#service-client/app-config.tsx";
import { Badge } from "#ui/badge.tsx";
import { classNames } from "#ui/class-names.ts";
import { SidebarFrame, SidebarMain, SidebarToggle, useSidebar } from "#ui/sidebar-frame.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";

/**
 * The two configured values stand after the spread, so props can't override them.
 */
export function AppShell(props: ComponentPropsWithRef<"div">) {
  const { appHeaderAction, sidebarTriggerOffsetClassName } = useAppConfig();
  return (
    <SidebarFrame {...props} headerAction={appHeaderAction} toggleClassName={sidebarTriggerOffsetClassName} />
  );
}

export const AppMain = SidebarMain;

/** The window has no title bar of its own, so it is moved by this one. */
export function AppTopbar({
  title,
  subtitle,
  actions,
  className,
  children,
  ...rest
}: Omit<ComponentPropsWithRef<"header">, "title"> & {
  /**
   * Without a title, as on the home page, the heading is left out, but its flexible box stays and
   * keeps the actions at the right edge.
   */
  title?: string;
  subtitle?: string;
  actions?: ReactNode;
}) {
  // The action comes from useSidebar, so pages pass only their own. The box around both turns
  // dragging off again, since a drag region would swallow the clicks on its buttons.
  const { headerAction } = useSidebar();
  return (
    <header
      {...rest}
      className={classNames("flex h-12 shrink-0 items-center gap-2 pr-2.5 pl-5 [app-region:drag]", className)}
    >
      <SidebarToggle outside className="-ml-2.5" />
      {children}
      <div className="flex min-w-0 flex-1 flex-col">
        {title && (
          <h1 className="flex font-semibold">
            <TruncatedText dir="auto" tooltipSide="bottom">
              {title}
            </TruncatedText>
          </h1>
        )}
        {subtitle && <p className="truncate text-muted-foreground text-xs">{subtitle}</p>}
      </div>
      {(actions || headerAction) && (
        <div className="flex shrink-0 items-center gap-1 [app-region:no-drag]">
          {actions}
          {headerAction}
        </div>
      )}
    </header>
  );
}

/**
 * min-h-0 lets this flex child become smaller than its content, so that what is inside can scroll
 * instead of stretching the page.
 */
export function AppBody({ className, ...rest }: ComponentPropsWithRef<"div">) {
  return <div {...rest} className={classNames("flex min-h-0 flex-1 overflow-hidden", className)} />;
}

/** A greeting in the middle of the page, with what one starts from below it. */
export function AppWelcome({
  title,
  badge,
  description,
  children,
}: {
  title: string;
  badge?: string;
  /**
   * Line breaks in this text are kept, by whitespace-pre-line.
   */
  description?: string;
  children: ReactNode;
}) {
  // The auto margins centre the greeting while there is room and shrink to nothing when it is
  // taller than the page, so its top can still be scrolled to. The larger bottom padding lifts it
  // a little above the middle.
  return (
    <div className="flex h-full w-full flex-col overflow-y-auto">
      <div className="m-auto w-full max-w-[45rem] px-6 pt-6 pb-[12vh]">
        <h1 className="font-semibold text-3xl tracking-[-0.024em]">
          {title}
          {badge && <Badge className="ml-2.5 align-middle tracking-[0.03em]">{badge}</Badge>}
        </h1>
        {description && (
          <p className="mt-2 whitespace-pre-line text-lg text-muted-foreground leading-6">{description}</p>
        )}
        <div className="mt-7">{children}</div>
      </div>
    </div>
  );
}
