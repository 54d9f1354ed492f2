import { useStore } from "../../foundation/store.ts";
import { Card } from "../../kit/card.tsx";
import { Text } from "../../kit/text.tsx";
import type { TeamModel } from "./team-model.ts";

export interface TeamRunCardProps {
  readonly team: TeamModel;
  readonly teamRunId: string;
}

/** How a team's run stands. A run from long ago that nobody knows any more has nothing to say. */
export function TeamRunCard({ team, teamRunId }: TeamRunCardProps) {
  const run = useStore(team.store).runs.get(teamRunId);
  if (!run) return null;
  return (
    <div data-team-run={teamRunId}>
      <Card compact>
        <Text textKey={`ui.team.state.${run.phase}`} />
      </Card>
    </div>
  );
}
